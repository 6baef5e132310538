/**
 * What a device does in `x.ts`, a browser does in `x.web.ts`. The compiler only ever reads the first one, so a name that is missing
 * in the second one would break the app in browsers alone. Here it compares both. Add a line for each new pair.
 */
type Fits<Device, _Browser extends Device> = true;

/**
 * Exists for the compiler alone: `typeof import` loads no module at run time. Fits demands that
 * the second module is assignable to the first, so an export that is missing in the browser's
 * module, or has a type that doesn't fit, is an error at its own entry. The order matters, because
 * the check goes one way: the browser's module may export more than the device's, but not less.
 * Exported types aren't compared, since `typeof import` covers values only. The browser's path has
 * to end in `.web`, or the device's module would be compared with itself.
 */
export type BrowserTwins = [
  Fits<typeof import('./platform/camera'), typeof import('./platform/camera.web')>,
  Fits<typeof import('./platform/credentials'), typeof import('./platform/credentials.web')>,
  Fits<typeof import('./platform/deviceKey'), typeof import('./platform/deviceKey.web')>,
  Fits<typeof import('./platform/files'), typeof import('./platform/files.web')>,
  Fits<typeof import('./platform/largeTexts'), typeof import('./platform/largeTexts.web')>,
  Fits<typeof import('./platform/location'), typeof import('./platform/location.web')>,
  Fits<typeof import('./platform/nameLocks'), typeof import('./platform/nameLocks.web')>,
  Fits<typeof import('./platform/network'), typeof import('./platform/network.web')>,
  Fits<typeof import('./platform/paymentTerminal'), typeof import('./platform/paymentTerminal.web')>,
  Fits<typeof import('./platform/placeSearch'), typeof import('./platform/placeSearch.web')>,
  Fits<typeof import('./platform/printers'), typeof import('./platform/printers.web')>,
  Fits<typeof import('./platform/push'), typeof import('./platform/push.web')>,
  Fits<typeof import('./platform/shrinkImage'), typeof import('./platform/shrinkImage.web')>,
  Fits<typeof import('./platform/sound'), typeof import('./platform/sound.web')>,
  Fits<typeof import('./platform/updates'), typeof import('./platform/updates.web')>,
  Fits<typeof import('./shell/autoFocus'), typeof import('./shell/autoFocus.web')>,
  Fits<typeof import('./shell/tooltips'), typeof import('./shell/tooltips.web')>,
  Fits<typeof import('./ui/buttons/Icon'), typeof import('./ui/buttons/Icon.web')>,
  Fits<typeof import('./ui/dialogs/keyboardForKeypad'), typeof import('./ui/dialogs/keyboardForKeypad.web')>,
  Fits<typeof import('./ui/fields/SliderBar'), typeof import('./ui/fields/SliderBar.web')>,
  Fits<typeof import('./ui/fields/afterPress'), typeof import('./ui/fields/afterPress.web')>,
  Fits<typeof import('./ui/fields/dayAndTimePickers'), typeof import('./ui/fields/dayAndTimePickers.web')>,
  Fits<typeof import('./ui/fields/keyboardNavigation'), typeof import('./ui/fields/keyboardNavigation.web')>,
  Fits<typeof import('./ui/fields/selectOnFocus'), typeof import('./ui/fields/selectOnFocus.web')>,
  Fits<typeof import('./ui/files/HtmlView'), typeof import('./ui/files/HtmlView.web')>,
  Fits<typeof import('./ui/files/PdfView'), typeof import('./ui/files/PdfView.web')>,
  Fits<typeof import('./ui/map/MapArea'), typeof import('./ui/map/MapArea.web')>,
  Fits<typeof import('./ui/showcase/developerTools'), typeof import('./ui/showcase/developerTools.web')>,
];
