/** Does the same as in `shrinkImage.ts`. Returns "" if the browser can't draw. */
export async function shrinkImage(uri: string, maxSide: number, quality = 0.8): Promise<string> {
  const image = new Image();
  image.src = uri;
  await image.decode();
  const factor = Math.min(1, maxSide / Math.max(image.naturalWidth, image.naturalHeight));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(image.naturalWidth * factor);
  canvas.height = Math.round(image.naturalHeight * factor);
  const paint = canvas.getContext('2d');
  if (!paint) return '';
  // Transparent parts become black in a JPEG, unless there is a colour under them.
  paint.fillStyle = 'white';
  paint.fillRect(0, 0, canvas.width, canvas.height);
  paint.imageSmoothingQuality = 'high';
  paint.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality).replace(/^data:[^,]*,/, '');
}
