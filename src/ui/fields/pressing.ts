/** Leaves a field that has lost the focus. On a device a press takes it from no field. */
export const afterPress = (leave: () => void, _isLast?: boolean): void => leave();

/** What a text gets to hear that somebody presses into it. */
export const pressInto = (press?: () => void): object => ({ onPressIn: press });
