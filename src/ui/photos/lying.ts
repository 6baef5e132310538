/** What lies on its side fits into the page's height where it had its width. */
export const lying = (turned: number, width: number, height: number) => ({
  ...(turned % 180 ? { width: height, height: width } : { width, height }),
  transform: [{ rotate: `${turned}deg` }],
});
