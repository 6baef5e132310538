import { showWarningDialog } from '@/ui/dialogs/dialogs';

/**
 * Returns a function that loads a part of the app and opens it, for parts that a browser downloads only when they are
 * needed. Ignores further calls meanwhile. Shows a message if it can't be loaded.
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
