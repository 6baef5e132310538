import { requireOptionalNativeModule } from 'expo';

const crashes = requireOptionalNativeModule<{
  setScreen(screen: string): void;
  take(): { at: number; text: string } | null;
}>('Crashes');

/**
 * Calls `onError` for each error that nobody catches, also in a promise. One that ends the app does so only after the
 * promise of `onError` is done.
 */
export function watchUncaughtErrors(onError: (error: unknown) => Promise<void>): void {
  const reportError = ErrorUtils.getGlobalHandler();
  ErrorUtils.setGlobalHandler((error, isFatal) => {
    void onError(error).finally(() => reportError(error, isFatal));
  });
  const engine = HermesInternal as {
    enablePromiseRejectionTracker?: (options: {
      allRejections: boolean;
      onUnhandled: (id: number, error: unknown) => void;
    }) => void;
  } | null;
  engine?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled(_, error) {
      if (__DEV__) console.error(error);
      void onError(error);
    },
  });
}

/** Notes what to write before the stack if native code ends the app. Does nothing on iOS. */
export const noteScreenForCrashes = (screen: string): void => crashes?.setScreen(screen);

/**
 * Returns when native code has last ended the app, and on which screen with which stack, and forgets it. Undefined if it
 * hasn't, and on iOS.
 */
export const takeNativeCrash = (): { at: number; text: string } | undefined => crashes?.take() ?? undefined;
