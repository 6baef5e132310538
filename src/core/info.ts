import { type AlertType, enums } from './enums';
import { panelActions, store } from './store';
import { translate } from './translate';

const COLOR_MS = 900;
let colorTimer: ReturnType<typeof setTimeout> | undefined;

export const infoPanel = {
  /** Puts a status message into the info bar of every screen and into the session's log. */
  updatePanel(text: string | readonly string[], type: AlertType = 'Default'): void {
    const look = enums.infoType[type] ?? enums.infoType.Default;
    const msg = typeof text === 'string' ? translate._(text) : text.map(line => translate._(line)).join('\n');
    store.dispatch(panelActions.addLog({ msg, iconColor: look[0] }));
    store.dispatch(panelActions.changePanelColors(look));
    clearTimeout(colorTimer);
    colorTimer = setTimeout(
      () => store.dispatch(panelActions.changePanelColors(enums.infoType.Default)),
      COLOR_MS,
    );
  },
  /** What no longer holds leaves the bar; another message stays. */
  takeBack(text: string): void {
    store.dispatch(panelActions.takeBack(translate._(text)));
  },
};
