/*
 * Groups solid pixels into connected islands and clears the alpha of the small ones.
 */
import { alphaAt, Flood, Grid, type Pixels, SOLID_ALPHA, setAlpha } from './grid';

/** What hangs together, each as its pixels. */
export function findIslands(pixels: Pixels, width: number, height: number): Int32Array[] {
  const grid = new Grid(width, height);
  const flood = new Flood(grid.area);
  const addIfSolid = (index: number) => {
    if (alphaAt(pixels, index) >= SOLID_ALPHA) flood.add(index);
  };

  const islands: Int32Array[] = [];
  for (let start = 0; start < grid.area; start++) {
    // Without the check for visited pixels, each further pixel of a known island would add an
    // empty island.
    if (flood.hasVisited(start) || alphaAt(pixels, start) < SOLID_ALPHA) continue;
    flood.add(start);
    // All runs share one queue, so the islands are separate stretches of the same buffer. Diagonal
    // contact connects, too.
    islands.push(flood.run((index) => grid.around(index, addIfSolid)));
  }
  return islands;
}

/** Removes specks that are small against both the picture (by `fraction`) and its largest figure. */
export function removeSmallForegroundIslands(pixels: Pixels, width: number, height: number, fraction = 0.0012): void {
  const islands = findIslands(pixels, width, height);
  if (islands.length <= 1) return;

  const largest = islands.reduce((size, island) => Math.max(size, island.length), 0);
  // In a picture of 1000 × 1000 whose largest island has 10,000 pixels, this is min(1200, 300) =
  // 300.
  const minSize = Math.max(14, Math.min(Math.round(width * height * fraction), Math.round(largest * 0.03)));
  for (const island of islands) {
    if (island.length < minSize) for (const index of island) setAlpha(pixels, index, 0);
  }
}
