/**
 * For "loadedmetadata": ends the film if it has too many pixels. The browser goes on to unpack the first frame, and
 * keeps it: ten films of 200 KB can take a gigabyte.
 */
export function endLargeFilm(film: HTMLVideoElement, maxPixels: number): boolean {
  const isTooLarge = film.videoWidth * film.videoHeight > maxPixels;
  // To the element that is an error.
  if (isTooLarge) film.src = '';
  return isTooLarge;
}
