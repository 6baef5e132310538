/** Leaves a field that has lost the focus. On a device a press takes it from no field. */
export const runAfterPress = (action: () => void, _afterClick?: boolean): void => action();

/** What a text gets to hear that somebody presses into it. */
export const pressInProps = (onPress?: () => void): object => ({ onPressIn: onPress });
