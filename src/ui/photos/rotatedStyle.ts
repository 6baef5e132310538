/** Returns a style that turns a picture by these degrees and fits it into a place of this size. */
export const rotatedStyle = (degrees: number, width: number, height: number) => ({
  ...(degrees % 180 ? { width: height, height: width } : { width, height }),
  transform: [{ rotate: `${degrees}deg` }],
});
