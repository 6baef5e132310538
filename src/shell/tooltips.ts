/** Does nothing on phones and tablets, which have no mouse. See tooltips.web.ts. */
export const useTooltips = (): void => {};
