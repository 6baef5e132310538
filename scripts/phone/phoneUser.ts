/** Acts as the user of the simulated phone: finds what is visible, presses, types and scans. */
import { clock } from './device/clock.ts';
import type { Phone } from './device/phone.ts';
import { textOf, type View } from './device/views.ts';

const PRESSABLE_ROLES = /button|tab|combobox|checkbox|radio|switch/;
const isHidden = ({ props }: View) =>
  props.display === 'none' ||
  props.importantForAccessibility === 'no-hide-descendants' ||
  props['aria-hidden'] === true;

/** Returns these views and all in them, without hidden ones and without screens under another one. */
function* visibleViews(views: View[]): Generator<View> {
  for (const view of views) {
    if (isHidden(view)) continue;
    yield view;
    const { kind, children } = view;
    yield* visibleViews(kind === 'RNSScreenStack' ? children.slice(-1) : children);
  }
}

/** Milliseconds between two keys of a scanner. */
const KEY_MS = 5;

const isField = ({ kind }: View) => kind.includes('TextInput');
/** Returns the text of a text view or field. [] for other views. */
const textsOf = (view: View): string[] =>
  view.kind === 'RCTText' ? [textOf(view)] : isField(view) ? [String(view.props.text ?? '')] : [];

/** Returns the name of a button or other view: its label, or the texts in it. */
export const nameOf = (view: View): string => {
  const texts = [...visibleViews(view.children)].filter(({ kind }) => kind === 'RCTText').map(textOf);
  return (view.props.accessibilityLabel ?? texts.join(' ')).replace(/\s+/g, ' ').trim();
};

/** Functions that wait for a view throw after 3 seconds if there is none. */
export function createPhoneUser(phone: Phone) {
  const { views } = phone;
  const shownViews = () => [...visibleViews([...views.roots.values()].flatMap(root => root.children))];
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

  async function touch(view: View, ms = 0): Promise<void> {
    const { x, y } = views.rectOf(view);
    const finger = {
      identifier: 0,
      target: view.tag,
      pageX: x + 2,
      pageY: y + 2,
      locationX: 2,
      locationY: 2,
    };
    const event = (touches: object[]) => ({
      touches,
      targetTouches: touches,
      changedTouches: [{ ...finger, timestamp: performance.now() }],
    });
    views.send(view, 'topTouchStart', event([finger]));
    await pause(ms);
    views.send(view, 'topTouchEnd', event([]));
  }

  async function waitFor(what: string | RegExp, find: () => View | undefined): Promise<View> {
    for (const end = performance.now() + 3000; performance.now() < end; await pause(10)) {
      const view = find();
      if (view) return view;
    }
    throw new Error(`${what} isn't there`);
  }
  const fits = (name: string | RegExp, text: string) =>
    typeof name === 'string' ? text === name : name.test(text);

  /** Returns the editable field with this label or test id. Undefined if there is none. */
  const findField = (name: string) =>
    shownViews().find(
      view =>
        isField(view) &&
        view.props.editable !== false &&
        [view.props.accessibilityLabel, view.props.testID].includes(name),
    );

  let keyboard = 0;

  return {
    /** Opens a keyboard of this height. 0 closes it. */
    setKeyboard(height: number): void {
      keyboard = height;
      const when = phone.system === 'android' ? 'Did' : 'Will';
      const endCoordinates = { screenX: 0, screenY: phone.height - height, width: phone.width, height };
      phone.emit(`keyboard${when}${height ? 'Show' : 'Hide'}`, { endCoordinates });
    },
    /** Presses Android's back key. On an iPhone, closes the dialog by its gesture. */
    pressBack(): void {
      const dialog = shownViews().findLast(({ props }) => props.role === 'dialog');
      if (phone.system === 'android') phone.emit('hardwareBackPress', {});
      else if (dialog) views.send(dialog, 'topAccessibilityEscape');
    },
    /** Returns how many list rows and fields are shown. */
    countContent() {
      const list = shownViews().find(({ props }) => props.testID === 'list-page');
      const rows = list
        ? [...visibleViews([list])].filter(({ props }) => /button|checkbox/.test(props.role))
        : [];
      const fields = shownViews().filter(
        view =>
          isField(view) ||
          /combobox|switch|checkbox|slider/.test(view.props.role) ||
          /-readonly$/.test(view.props.testID),
      );
      return { rows: rows.length, fields: fields.length };
    },
    /** Returns whether something with this role, such as 'dialog', is shown. */
    isRoleShown: (role: string): boolean => shownViews().some(({ props }) => props.role === role),
    /** Returns buttons that the phone's clock, navigation bar or keyboard covers. */
    buttonsUnderBars: () =>
      shownViews().filter(view => {
        if (!PRESSABLE_ROLES.test(view.props.role ?? '')) return false;
        const { y, height } = views.visible(view);
        const bottom = Math.max(phone.insets.bottom, keyboard);
        return height > 0 && (y < phone.insets.top || y + height > phone.height - bottom);
      }),
    /** Returns all text of the dialog in front, or of the screen, one text or field in a line. */
    shownText(): string {
      const top = shownViews().findLast(({ props }) => props.role === 'dialog' || props.role === 'main');
      return top ? [...visibleViews([top])].flatMap(textsOf).join('\n') : '';
    },
    async press(name: string | RegExp): Promise<void> {
      const find = () => {
        const named = shownViews().filter(
          view => PRESSABLE_ROLES.test(view.props.role ?? '') && fits(name, nameOf(view)),
        );
        return typeof name === 'string' ? named.at(-1) : named[0];
      };
      await touch(await waitFor(name, find));
    },
    async longPress(text: string): Promise<void> {
      const find = () => shownViews().find(view => view.kind === 'RCTText' && textOf(view).includes(text));
      await touch(await waitFor(text, find), 600);
    },
    field: findField,
    async type(text: string, into: string, enter = false): Promise<void> {
      const view = await waitFor(into, () => findField(into));
      views.send(view, 'topFocus');
      views.send(view, 'topChange', { text, eventCount: view.props.mostRecentEventCount + 1 });
      await pause(10);
      if (enter) views.send(view, 'topSubmitEditing', { text });
      views.send(view, 'topBlur');
    },
    /**
     * Types a barcode into a focused field as fast as a scanner. `slowness`: how many milliseconds the app needs to
     * draw the first digit, by the phone's clock.
     */
    async scan(code: string, into: string, slowness: number): Promise<void> {
      const first = await waitFor(into, () => findField(into));
      views.send(first, 'topFocus');
      await pause(50);
      clock.stop();
      const began = clock.now();
      let text = '';
      for (const [at, key] of [...code].entries()) {
        clock.setTo(began + at * KEY_MS);
        const eventCount = first.props.mostRecentEventCount + at + 1;
        if (!at) views.slowDown(slowness);
        views.send(findField(into)!, 'topChange', { text: text + key, eventCount });
        const drawn = () => findField(into)!.props;
        await waitFor('the key', () => (drawn().mostRecentEventCount === eventCount ? first : undefined));
        text = drawn().text;
      }
      views.send(findField(into)!, 'topSubmitEditing', { text });
      clock.start();
      views.send(findField(into)!, 'topBlur');
    },
  };
}
