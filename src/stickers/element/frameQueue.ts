const queue: { signal: AbortSignal; resolve(): void }[] = [];

/**
 * Lets one caller go on in each frame, so that a grid of animations is built without freezing the page.
 * A cancelled caller uses up no frame, and throws.
 */
export async function nextFreeFrame(signal: AbortSignal): Promise<void> {
  await new Promise<void>((resolve) => {
    if (queue.push({ signal, resolve }) === 1) requestAnimationFrame(releaseNext);
  });
  signal.throwIfAborted();
}

function releaseNext(): void {
  while (queue[0]?.signal.aborted) queue.shift()?.resolve();
  queue.shift()?.resolve();
  if (queue.length > 0) requestAnimationFrame(releaseNext);
}
