/** A mouse, and with it a keyboard: a field that takes the focus by itself brings up none. */
export const hasMouse = (): boolean => matchMedia('(hover: hover) and (pointer: fine)').matches;

/** Whether it takes any room on the page: what stands in a covered screen doesn't. Older Safaris have no method for it. */
export const isVisible = (element: Element): boolean => element.getClientRects().length > 0;
