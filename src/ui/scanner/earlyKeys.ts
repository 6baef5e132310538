import { Platform } from 'react-native';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { missSound } from '@/platform/sound';

export const WRITES = 'input, textarea, select, [contenteditable="true"]';
/** The keys of a code come faster than this; a person's Return comes later and means a button. */
export const CODE_MS = 500;
export const isText = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;
/** Whoever has waited longer for a screen scans once more. */
const KEPT_MS = 5000;

/** What is shorter than a code are keys that somebody pressed. */
const SHORTEST = 4;

let early: { screen?: string; keys: string; at: number } = { keys: '', at: 0 };
let waiting: ReturnType<typeof setTimeout> | undefined;

/** No screen has a place for them: whoever looks at the shelf hears it. */
function refuseUnread() {
  const codes = early.keys.split('\n').slice(0, -1);
  early = { keys: '', at: 0 };
  const unread = codes.filter(one => one.length >= SHORTEST);
  if (!unread.length) return;
  void missSound();
  infoPanel.updatePanel(
    `${unread.join(', ')}: ${translate._('Bu ekran barkod okumuyor, kod işlenmedi.')}`,
    'Warning',
  );
}

/**
 * In a browser: what a scanner types while its screen is still opening and has no field for it. A device gives such keys
 * to nobody.
 */
export function keepEarlyKeys(): (() => void) | undefined {
  if (Platform.OS !== 'web') return undefined;
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    const target = event.target as Element;
    if (ctrlKey || metaKey || altKey || target.closest?.(`${WRITES}, [role="dialog"]`)) return;
    const now = performance.now();
    const screen = navigation.currentComponentId();
    if (screen !== early.screen) {
      refuseUnread();
      early.screen = screen;
    }
    const isEnd = key === 'Enter' && now - early.at < CODE_MS;
    if (!isEnd && (key.length !== 1 || key === ' ')) return;
    // It would press the button that opened the screen.
    if (isEnd) {
      event.preventDefault();
      clearTimeout(waiting);
      waiting = setTimeout(refuseUnread, KEPT_MS);
    }
    early = { screen, keys: early.keys + (isEnd ? '\n' : key), at: now };
  };
  document.addEventListener('keydown', onKey, true);
  return () => document.removeEventListener('keydown', onKey, true);
}

/** The keys for this screen, each whole code with its line end. Once. */
export function takeEarlyKeys(screen: string | undefined): string {
  const { keys, at } = early;
  if (early.screen !== screen) return '';
  early = { screen, keys: '', at: 0 };
  return Platform.OS === 'web' && performance.now() - at < KEPT_MS ? keys : '';
}
