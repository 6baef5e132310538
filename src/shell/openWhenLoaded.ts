import { showWarningDialog } from '@/ui/dialogs/dialogs';

/**
 * Returns a press handler that loads a part of the app and calls `open` with it, for parts that a browser downloads
 * only when they are needed. Loads nothing before the press, and ignores further presses while it loads. Shows a
 * warning if the part can't be loaded.
 */
export function openWhenLoaded<T>(load: () => Promise<T>, open: (part: T) => unknown): () => void {
  let fetching = false;
  return async () => {
    if (fetching) return;
    fetching = true;
    const module = await load().catch(() => undefined);
    fetching = false;
    if (module) open(module);
    else void showWarningDialog('İnternet bağlantınızı kontrol edin.');
  };
}
