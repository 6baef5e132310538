/** What lies on its side fits into the page's height where it had its width. */
export const rotatedStyle = (degrees: number, width: number, height: number) => ({
  ...(degrees % 180 ? { width: height, height: width } : { width, height }),
  transform: [{ rotate: `${degrees}deg` }],
});
