export function watchUncaughtErrors(onError: (error: unknown) => Promise<void>): void {
  addEventListener('error', ({ error }) => {
    // Without an error it is a remark of the browser.
    if (error) void onError(error);
  });
  addEventListener('unhandledrejection', ({ reason }) => void onError(reason));
}

/** Does nothing in a browser, which has no native code of ours. */
export const noteScreenForCrashes = (_screen: string): void => {};
export const takeNativeCrash = (): { at: number; text: string } | undefined => undefined;
