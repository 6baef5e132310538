import { showWarningDialog } from '@/ui/dialogs/dialogs';

/** Opens what nobody needs to log in: a browser gets it when it is first wanted, however often one taps meanwhile. */
export function later<T>(fetch: () => Promise<T>, open: (part: T) => unknown): () => void {
  let fetching = false;
  return async () => {
    if (fetching) return;
    fetching = true;
    const part = await fetch().catch(() => undefined);
    fetching = false;
    if (part) open(part);
    else void showWarningDialog('İnternet bağlantınızı kontrol edin.');
  };
}
