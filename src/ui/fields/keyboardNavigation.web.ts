import { translate } from '@/core/translate';
import { HIDDEN_SCAN_INPUT } from './editing';
import { isVisible } from './visibility';

const CHOICES = '[role=switch],[role=checkbox],[role=radio],[role=tab],[role=combobox]';
const LIST = '[data-testid=list-page]';
const SEARCH = '[data-testid=list-page-search],[role=searchbox]';
const MENU = '[data-testid=main-menu]';
/** In the menu the arrows go from screen to screen; Tab leads to the star on each. */
const STAR = `${MENU} [aria-pressed]`;
const GROUPS = `[role=radiogroup],[role=tablist],[role=group],[role=dialog],${MENU},${LIST}`;
const DIRECTIONS: Record<string, readonly [x: number, y: number]> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
};

/**
 * Handles keys in the whole app until the returned function is called: Space toggles a switch or choice, ArrowDown
 * opens the list of a field, arrows move within groups, dialogs, the menu and lists, Tab leaves a list, Ctrl+S saves.
 */
export function enableKeyboardNavigation(): () => void {
  const onKey = (event: KeyboardEvent) => {
    const { key } = event;
    if (!(event.target instanceof HTMLElement) || event.defaultPrevented) return;
    const target = event.target.matches(HIDDEN_SCAN_INPUT) ? event.target.parentElement! : event.target;
    if ((event.ctrlKey || event.metaKey) && !event.altKey && key.toLowerCase() === 's') {
      event.preventDefault();
      if (!event.repeat) pressSaveButton();
      return;
    }
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const pressed =
      key === 'ArrowDown' ? findOpener(target) : key === ' ' && target.matches(CHOICES) ? target : undefined;
    if (pressed) {
      event.preventDefault();
      if (!event.repeat) pressed.click();
      return;
    }
    const next =
      key === 'Tab' && !event.shiftKey
        ? findElementAfterList(target)
        : DIRECTIONS[key] && findNextInDirection(target, DIRECTIONS[key]);
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
  // In the capture phase, because inputs stop the propagation of their keys.
  document.addEventListener('keydown', onKey, true);
  return () => document.removeEventListener('keydown', onKey, true);
}

/**
 * Returns what ArrowDown presses to open the list of a field: the field itself, or the button beside it. Undefined or
 * null if there is none, and in a search, where the rows stand below. Presses nothing.
 */
function findOpener(target: HTMLElement): HTMLElement | null | undefined {
  if (target.matches('[role=combobox]')) return target;
  if (target.matches(SEARCH) || !(target instanceof HTMLInputElement)) return undefined;
  return target.parentElement?.parentElement?.querySelector(':scope > button[tabindex="-1"]');
}

const onlyVisible = (elements: Iterable<HTMLElement>) => [...elements].filter(isVisible);

/** Presses the last visible "Kaydet" button, if there is one. */
function pressSaveButton(): void {
  const buttons = onlyVisible(document.querySelectorAll<HTMLElement>('button:not([disabled])'));
  const button = buttons.findLast(one => one.textContent?.trim() === translate._('Kaydet'));
  button?.click();
}

/** Returns the first visible row of a list or menu. */
const findFirstRow = () =>
  onlyVisible(
    document.querySelectorAll<HTMLElement>(`:is(${LIST},${MENU}) :is(button,[role=checkbox]):not(${STAR})`),
  )[0];

/**
 * Returns the first visible button or input behind the list in which an element stands: Tab goes there, because a list
 * may have no end. Undefined outside a list, before another button of the same row, and in a list with inputs, where
 * Tab does what it always does.
 */
function findElementAfterList(from: HTMLElement): HTMLElement | undefined {
  const list = from.closest(LIST);
  if (!list || from.nextElementSibling?.matches('button') || list.querySelector('input')) return undefined;
  return onlyVisible(document.querySelectorAll<HTMLElement>('button,input')).find(
    one => !list.contains(one) && list.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
}

/** Returns the selected entry of a dialog, otherwise the first one that the selector `all` finds. */
const findFirstChoice = (dialog: Element, all: string): HTMLElement | undefined =>
  onlyVisible(dialog.querySelectorAll<HTMLElement>('[aria-pressed=true],[aria-checked=true]'))[0] ??
  onlyVisible(dialog.querySelectorAll<HTMLElement>(all))[0];

/**
 * Returns what an arrow key focuses: the nearest element in its direction within the same group. ArrowDown goes from a
 * search to the first row, and from a dialog or its input to the selected entry. Undefined if the key does what it
 * always does.
 */
function findNextInDirection(from: HTMLElement, [x, y]: readonly [number, number]): HTMLElement | undefined {
  // After a search the focus is nowhere.
  if (from === document.body) return y > 0 ? findFirstRow() : undefined;
  if (from instanceof HTMLInputElement) {
    if (y <= 0) return undefined;
    if (from.matches(SEARCH)) return findFirstRow();
    const dialog = from.closest('[role=dialog]');
    return dialog ? findFirstChoice(dialog, '[role=radio],[role=checkbox]') : undefined;
  }
  // A dialog has the focus itself until a key chooses one of its entries.
  if (from.matches('[role=dialog]') && y > 0) return findFirstChoice(from, `button,${CHOICES}`);
  if (!from.matches(`button,${CHOICES}`)) return undefined;
  const start = from.getBoundingClientRect();
  let next: HTMLElement | undefined;
  let nearest = Number.POSITIVE_INFINITY;
  const others = `:is(button,${CHOICES}):not(${STAR})`;
  for (const one of from.closest(GROUPS)?.querySelectorAll<HTMLElement>(others) ?? []) {
    const place = one.getBoundingClientRect();
    const [right, down] = [place.left - start.left, place.top - start.top];
    const along = right * x + down * y;
    // How far the element is beside the straight line: elements of different widths may be aligned at either edge.
    const aside = x
      ? Math.max(place.top - start.bottom, start.top - place.bottom)
      : Math.max(place.left - start.right, start.left - place.right);
    // An element that only touches at a corner, such as the next day of another weekday, isn't straight ahead.
    const distance = along + 3 * Math.max(0, aside + 1);
    if (along < 1 || distance >= nearest) continue;
    next = one;
    nearest = distance;
  }
  return next;
}
