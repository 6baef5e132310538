import { formatTime } from './days';
import { type AlertType, enums } from './enums';
import { Observable } from './observable';
import { translate } from './translate';

interface PanelLogEntry {
  msg: string;
  iconColor: string;
}

const COLOR_MS = 900;
let colorTimer: ReturnType<typeof setTimeout> | undefined;

/** How long a message that is no warning stays in the bar. */
const NEWS_MS = 8000;
let newsTimer: ReturnType<typeof setTimeout> | undefined;
/** A warning that is younger than this when its screen closes was meant for the screen below. */
const FRESH_MS = 2000;
/** When the last message was shown, if it is a warning: it belongs to the screen of that moment. */
let warnedAt: number | undefined;

const entryOf = (msg: string, iconColor: string): PanelLogEntry => ({
  msg: `[ ${formatTime(new Date())} ] ${msg}`,
  iconColor,
});

/** The info bar's latest message, and the session's log. */
const panel = new Observable({ logList: [] as PanelLogEntry[], msg: '', bgColor: '' });

/** Calls whose answers are slow, by what the bar says of them: they are said whenever no other message is. */
const slowCalls: string[] = [];
const withoutNews = () => ({ msg: translate._(slowCalls.at(-1) ?? '') });

export const infoPanel = {
  state: panel,
  get msg(): string {
    return panel.get().msg;
  },
  /** Puts a status message into the info bar of every screen and into the session's log. */
  updatePanel(text: string | readonly string[], type: AlertType = 'Default'): void {
    const [bgColor] = enums.infoType[type] ?? enums.infoType.Default;
    const msg = typeof text === 'string' ? translate._(text) : text.map(line => translate._(line)).join('\n');
    panel.set({ msg, bgColor, logList: [...panel.get().logList, entryOf(msg, bgColor)] });
    clearTimeout(colorTimer);
    colorTimer = setTimeout(() => panel.change({ bgColor: enums.infoType.Default[0] }), COLOR_MS);
    clearTimeout(newsTimer);
    warnedAt = type === 'Warning' || type === 'Error' ? Date.now() : undefined;
    if (!warnedAt) newsTimer = setTimeout(() => infoPanel.removeMessage(msg), NEWS_MS);
  },
  /** Another screen is in front: the bar says only what still holds. The log keeps it. */
  onScreenChanged(): void {
    if (warnedAt && Date.now() - warnedAt > FRESH_MS) panel.change(withoutNews());
  },
  /** For whoever looks for a cause: into the log only. Never what was typed, sent or answered. */
  addToLog(text: string): void {
    const entry = entryOf(text, enums.infoType.Default[0]);
    panel.change({ logList: [...panel.get().logList, entry] });
  },
  /** What no longer holds leaves the bar with its colour; another message and the log stay. */
  removeMessage(text: string): void {
    if (panel.get().msg === translate._(text))
      panel.change({ ...withoutNews(), bgColor: enums.infoType.Default[0] });
  },
  /** Of one user nothing is said to the next. */
  removeLogs(): void {
    slowCalls.length = 0;
    panel.change({ logList: [] });
  },
};

/**
 * Says in the bar that a call is on its way, when its answer is slow: the message of an earlier call would be taken for
 * it.
 */
export async function showWhileSending<T>(answer: Promise<T>, text = 'Gönderiliyor ...'): Promise<T> {
  const slow = setTimeout(() => {
    slowCalls.push(text);
    infoPanel.updatePanel(text, 'Info');
    // It holds until the answer is there.
    clearTimeout(newsTimer);
  }, 500);
  try {
    return await answer;
  } finally {
    clearTimeout(slow);
    const at = slowCalls.indexOf(text);
    if (at >= 0) slowCalls.splice(at, 1);
    infoPanel.removeMessage(text);
  }
}

/** The same for what is only asked for, and nothing is sent. */
export const showWhileWaiting = <T>(answer: Promise<T>): Promise<T> =>
  showWhileSending(answer, `${translate._('Yanıt bekleniyor')} ...`);

interface AlertParams {
  alertType: AlertType;
  title: string;
  subject: string;
}

/** Messages for which no screen owns a dialog; the frame shows them one after the other. */
export const alerts = new Observable<readonly AlertParams[]>([]);
