/** 4000 × 1000: four squares in red, green, blue and white. */
export async function stripedPicture(): Promise<File> {
  const context = new OffscreenCanvas(4000, 1000).getContext('2d');
  if (!context) throw new Error('No canvas');
  // The left edges are 0, 1000, 2000 and 3000, so the squares fill the width without a gap.
  for (const [index, colour] of ['#f00', '#0f0', '#00f', '#fff'].entries()) {
    context.fillStyle = colour;
    context.fillRect(index * 1000, 0, 1000, 1000);
  }
  // `convertToBlob` encodes PNG by default, which agrees with the name and type.
  return new File([await context.canvas.convertToBlob()], 'stripes.png', { type: 'image/png' });
}
