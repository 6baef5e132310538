/** Returns whether there is a mouse, and so a keyboard: then focusing an input opens none on the screen. */
export const hasMouse = (): boolean => matchMedia('(hover: hover) and (pointer: fine)').matches;

/** Returns whether the element takes any room on the page, which nothing in a covered screen does. */
export const isVisible = (element: Element): boolean => element.getClientRects().length > 0;
