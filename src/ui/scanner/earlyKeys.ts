import { Platform } from 'react-native';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { missSound } from '@/platform/sound';
import { WRITES } from '../fields/editing';
import { StrayKeys } from './pace';

/** The keys of a code come faster than this; a person's Return comes later and means a button. */
export const CODE_MS = 500;
export const isText = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;
/** Whoever has waited longer for a screen scans once more. */
const KEPT_MS = 5000;

let early: { screen?: string; keys: string; at: number } = { keys: '', at: 0 };
let waiting: ReturnType<typeof setTimeout> | undefined;

/** By screen: shows its page with the field for codes, which takes them as it comes. */
const pages = new Map<string | undefined, () => void>();

/** While a screen shows another page than the one with its field for codes. */
export function leadCodes(screen: string | undefined, show: () => void): () => void {
  pages.set(screen, show);
  // Read while it was opening.
  if (early.screen === screen && early.keys.includes('\n')) show();
  return () => pages.delete(screen);
}

/** Keeps a code for the field that a screen may still show. */
export function keepCode(screen: string | undefined, code: string): void {
  const codes = [...wholeCodes(takeEarlyKeys(screen)), code];
  early = { screen, keys: codes.map(one => `${one}\n`).join(''), at: performance.now() };
  clearTimeout(waiting);
  waiting = setTimeout(refuseUnread, KEPT_MS);
}

/** Gives a code to the page that takes them. False: the screen has none. */
export function leadCode(screen: string | undefined, code: string): boolean {
  const show = pages.get(screen);
  if (!show) return false;
  keepCode(screen, code);
  show();
  return true;
}

const wholeCodes = (keys: string) => keys.split('\n').slice(0, -1);
/** The last whole code that was scanned for this screen, where only one counts. Once. */
export const takeEarlyCode = (screen: string | undefined): string | undefined =>
  wholeCodes(takeEarlyKeys(screen)).at(-1);

/** No screen has a place for them: whoever looks at the shelf hears it. */
function refuseUnread() {
  const codes = wholeCodes(early.keys);
  early = { keys: '', at: 0 };
  if (!codes.length) return;
  void missSound();
  infoPanel.updatePanel(
    `${codes.join(', ')}: ${translate._('Bu ekran barkod okumuyor, kod işlenmedi.')}`,
    'Warning',
  );
}

/**
 * In a browser: what a scanner types while its screen is still opening and has no field for it. A device gives such keys
 * to nobody.
 */
export function keepEarlyKeys(): (() => void) | undefined {
  if (Platform.OS !== 'web') return undefined;
  const stray = new StrayKeys();
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    const target = event.target as Element;
    if (ctrlKey || metaKey || altKey || target.closest?.(`${WRITES}, [role="dialog"]`)) return;
    const screen = navigation.currentComponentId();
    if (screen !== early.screen) {
      refuseUnread();
      early.screen = screen;
    }
    const code = stray.add(event);
    if (code) {
      // The scanner's return key would press the button that opened the screen.
      event.preventDefault();
      if (!leadCode(screen, code)) keepCode(screen, code);
    } else if (key.length === 1 && key !== ' ')
      early = { screen, keys: takeEarlyKeys(screen) + key, at: performance.now() };
  };
  document.addEventListener('keydown', onKey, true);
  return () => document.removeEventListener('keydown', onKey, true);
}

/** The keys for this screen, each whole code with its line end. Once. */
export function takeEarlyKeys(screen: string | undefined): string {
  const { keys, at } = early;
  if (early.screen !== screen) return '';
  early = { screen, keys: '', at: 0 };
  return performance.now() - at < KEPT_MS ? keys : '';
}
