/** Runs the action at once: on a device a press takes the focus from no input. */
export const runAfterPress = (action: () => void, _afterClick?: boolean): void => action();

/** Returns the props of an input that call `onPress` when the user presses into it. */
export const pressInProps = (onPress?: () => void): object => ({ onPressIn: onPress });

/** Props of a control whose press leaves the focus in the input where it is. On a device every press does. */
export const keepFocusProps: object = {};
