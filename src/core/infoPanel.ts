import { formatTime } from './days';
import { type AlertType, enums } from './enums';
import { Observable } from './observable';
import { translate } from './translate';

interface PanelLogEntry {
  msg: string;
  iconColor: string;
  /** An error that nobody has caught. */
  isError?: boolean;
}

const COLOR_MS = 900;
let colorTimer: ReturnType<typeof setTimeout> | undefined;

/** How long a message stays on the info bar if it isn't a warning. */
const MESSAGE_MS = 8000;
let messageTimer: ReturnType<typeof setTimeout> | undefined;
/** A warning younger than this stays when its screen closes, as it is about the screen below. */
const NEW_WARNING_MS = 2000;
/** When the last message was shown, if that is a warning. */
let warnedAt: number | undefined;

/** Returns an entry of the log with the present time. */
const createLogEntry = (msg: string, iconColor: string): PanelLogEntry => ({
  msg: `[ ${formatTime(new Date())} ] ${msg}`,
  iconColor,
});

const createErrorEntry = (msg: string): PanelLogEntry => ({
  msg,
  iconColor: enums.infoType.Error[0],
  isError: true,
});

/** What the info bar shows, and the log of this login. */
const panel = new Observable({ logList: [] as PanelLogEntry[], msg: '', bgColor: '' });

/** Texts for calls whose answers are slow. Shown whenever there is no other message. */
const slowCallTexts: string[] = [];
/** Returns the text for the last slow call, "" if there is none. */
const messageOfSlowCall = () => ({ msg: translate._(slowCallTexts.at(-1) ?? '') });

/** The info bar at the foot of every screen, and the log. */
export const infoPanel = {
  state: panel,
  /** The message on the info bar. */
  get msg(): string {
    return panel.get().msg;
  },
  /**
   * Shows a message on the info bar and adds it to the log. Translates it. Warnings and errors stay until the next
   * message or screen, others for 8 seconds.
   */
  updatePanel(text: string | readonly string[], type: AlertType = 'Default'): void {
    const [bgColor] = enums.infoType[type] ?? enums.infoType.Default;
    const msg = typeof text === 'string' ? translate._(text) : text.map(line => translate._(line)).join('\n');
    panel.set({ msg, bgColor, logList: [...panel.get().logList, createLogEntry(msg, bgColor)] });
    clearTimeout(colorTimer);
    colorTimer = setTimeout(() => panel.change({ bgColor: enums.infoType.Default[0] }), COLOR_MS);
    clearTimeout(messageTimer);
    warnedAt = type === 'Warning' || type === 'Error' ? Date.now() : undefined;
    if (!warnedAt) messageTimer = setTimeout(() => infoPanel.removeMessage(msg), MESSAGE_MS);
  },
  /** Removes an older warning from the info bar, because another screen is shown now. The log keeps it. */
  onScreenChanged(): void {
    if (warnedAt && Date.now() - warnedAt > NEW_WARNING_MS) panel.change(messageOfSlowCall());
  },
  /** Adds a text to the log only. It must not contain what was typed, sent or answered. */
  addToLog(text: string): void {
    const entry = createLogEntry(text, enums.infoType.Default[0]);
    panel.change({ logList: [...panel.get().logList, entry] });
  },
  /**
   * Removes this message from the info bar because it no longer holds. Does nothing if another one is shown. The log
   * keeps it.
   */
  removeMessage(text: string): void {
    if (panel.get().msg === translate._(text))
      panel.change({ ...messageOfSlowCall(), bgColor: enums.infoType.Default[0] });
  },
  /** Returns the log's errors that nobody has caught. */
  errors: (): string[] =>
    panel
      .get()
      .logList.filter(({ isError }) => isError)
      .map(({ msg }) => msg),
  /** Adds such an error, with its time. It must not contain what was typed, sent or answered. */
  addError(text: string): void {
    panel.change({ logList: [...panel.get().logList, createErrorEntry(text)] });
  },
  /** Puts such errors of earlier runs before all others. */
  restoreErrors(texts: readonly string[]): void {
    panel.change({ logList: [...texts.map(createErrorEntry), ...panel.get().logList] });
  },
  /** Empties the log, so that the next user doesn't see it. Errors that nobody has caught stay. */
  removeLogs(): void {
    slowCallTexts.length = 0;
    panel.change({ logList: panel.get().logList.filter(({ isError }) => isError) });
  },
};

/**
 * Waits for a call that is already under way and returns its result. Shows `text` on the info bar if that takes more
 * than half a second, until the call ends. Shows no failure.
 */
export async function showWhileSending<T>(call: Promise<T>, text = 'Gönderiliyor ...'): Promise<T> {
  const slow = setTimeout(() => {
    slowCallTexts.push(text);
    infoPanel.updatePanel(text, 'Info');
    // This text stays until the answer has come.
    clearTimeout(messageTimer);
  }, 500);
  try {
    return await call;
  } finally {
    clearTimeout(slow);
    const at = slowCallTexts.indexOf(text);
    if (at >= 0) slowCallTexts.splice(at, 1);
    infoPanel.removeMessage(text);
  }
}

/** Does the same as `showWhileSending` for a call that only reads, with a text that says so. */
export const showWhileWaiting = <T>(call: Promise<T>): Promise<T> =>
  showWhileSending(call, `${translate._('Yanıt bekleniyor')} ...`);

interface AlertParams {
  alertType: AlertType;
  title: string;
  subject: string;
}

/** Messages that are shown in a dialog on any screen, one after the other. */
export const alerts = new Observable<readonly AlertParams[]>([]);
