/** A lake at dusk, drawn on the spot: developers' pages and measurements need photos of every size and shape. */
export async function samplePhoto(
  width: number,
  height: number,
  name = 'Озеро.jpg',
  type = 'image/jpeg',
): Promise<File> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No canvas');

  // Only sets the fill; the caller paints. Colours are spread evenly, three of them at 0, 0.5 and
  // 1, and at least two are needed, as one would divide by zero.
  const fillDown = (from: number, to: number, ...colours: string[]) => {
    const light = context.createLinearGradient(0, from * height, 0, to * height);
    colours.forEach((colour, index) => void light.addColorStop(index / (colours.length - 1), colour));
    context.fillStyle = light;
  };
  fillDown(0, 0.6, '#7fa3c4', '#e3c3b0', '#ffe9c9');
  context.fillRect(0, 0, width, height);
  // Three ridges from the farthest to the nearest: each is filled down to the bottom and covers
  // the one before. At the left edge the first begins at about 0.41 of the height.
  for (const [level, colour] of [
    [0.36, '#b9b8c4'],
    [0.44, '#8a9db4'],
    [0.5, '#3f5e6b'],
  ] as const) {
    context.fillStyle = colour;
    context.beginPath();
    context.moveTo(0, height);
    // The bound lies a little past 1 because the steps add up inexactly, and the ridge must reach
    // the right edge.
    for (let x = 0; x <= 1.01; x += 0.01) {
      context.lineTo(x * width, (level + 0.05 * Math.sin(x * 9 + level * 40) + 0.012 * Math.sin(x * 61)) * height);
    }
    context.lineTo(width * 1.01, height);
    context.fill();
  }
  // The water is painted after the ridges and hides their feet. What reaches below the canvas is
  // cut off.
  fillDown(0.6, 1, '#c9b9ae', '#7f9fb6', '#2f5570');
  context.fillRect(0, 0.6 * height, width, height);
  context.fillStyle = '#182a33';
  context.beginPath();
  // From 0 to π the arc is the lower half of the ellipse.
  context.ellipse(0.55 * width, 0.8 * height, 0.16 * width, 0.03 * height, 0, 0, Math.PI);
  context.fill();
  context.fillRect(0.52 * width, 0.72 * height, 0.05 * width, 0.09 * height);

  addGrain(context);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
  if (!blob) throw new Error('No picture');
  return new File([blob], name, { type });
}

/** Without it a drawing takes a tenth of a photo's room, and opens far quicker. */
function addGrain(context: CanvasRenderingContext2D): void {
  const side = 256;
  const tile = document.createElement('canvas');
  tile.width = side;
  tile.height = side;
  const grain = new ImageData(side, side);
  for (let at = 0; at < grain.data.length; at += 4) {
    // Red, green and blue share one random value, so the grain is grey. The end index is exclusive
    // and leaves alpha to the next line.
    grain.data.fill(Math.random() * 255, at, at + 3);
    grain.data[at + 3] = 24;
  }
  tile.getContext('2d')?.putImageData(grain, 0, 0);
  context.fillStyle = context.createPattern(tile, 'repeat') ?? 'transparent';
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
}
