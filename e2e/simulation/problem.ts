/** Something that must not be. */
export class Problem extends Error {
  override name = 'Problem';
}
