import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '../src/settings/themes/css/ocean.css';
import '../src/widgets/look/scale.css';
import type { Session } from '../src/core/session/session';
import { stickersOf } from '../src/stickers/client/stickersOf';
import { movingSquare } from '../src/stickers/element/testing/animations';
import { StickerPickerGrid } from '../src/stickers/picker/StickerPickerGrid';
import { samplePack, sessionWithPacks } from '../src/stickers/testing/standInPacks';
import { SessionProvider } from '../src/widgets/session/SessionProvider';
import { compareSpeed } from './compareSpeed';
import { longestTask } from './longestTask';

/** Moving layers in each animation: about as many as a drawn figure has. */
const LAYERS = 60;
/** By then animations must be playing, or the figure would say nothing. */
const SETTLED_FRAMES = 10;

/** From the tap until so many frames have been drawn. */
export async function opening(frames: number): Promise<number> {
  const { session: own } = await preparePack(true);
  const { session: bare } = await preparePack(false);
  let mostDrawn = 0;
  const speed = await compareSpeed({
    own: async () => {
      mostDrawn = Math.max(mostDrawn, await open(own, frames));
    },
    bare: () => open(bare, frames),
  });
  if (frames > SETTLED_FRAMES && mostDrawn === 0) throw new Error('No animation was drawn');
  return speed;
}

/** The longest task of the page in milliseconds while a picker with so many packs opens, in the quietest of some rounds. */
export async function openingPause(packs: number): Promise<number> {
  const { session } = await preparePack(true, packs, 30);
  const rounds: number[] = [];
  while (rounds.length < 5) rounds.push(await longestTask(() => open(session, 30)));
  return Math.min(...rounds);
}

async function preparePack(hasAnimations: boolean, packs = 1, stickers = 120): Promise<{ session: Session }> {
  const square = JSON.parse(movingSquare());
  const figure = JSON.stringify({ ...square, layers: Array(LAYERS).fill(square.layers[0]) });
  const animation = new Blob([figure], { type: 'application/x-tgsticker' });
  const canvas = new OffscreenCanvas(512, 512);
  canvas.getContext('2d')?.fillRect(64, 64, 384, 384);
  const picture = await canvas.convertToBlob();

  const pack = samplePack('bench', stickers);
  pack.stickers = pack.stickers.map((sticker, index) => {
    const file = hasAnimations && index % 4 === 0 ? animation : picture;
    return { ...sticker, imageUrl: URL.createObjectURL(file), mimeType: file.type };
  });
  const all = Array.from({ length: packs }, (_, index) => ({ ...pack, id: `${index}` }));
  // Written once: the page would otherwise be measured at the server's work.
  const answer = JSON.stringify({ packs: all });
  const session = sessionWithPacks({ 'GET /packs': () => new Response(answer) });
  await stickersOf(session).fetchStickerPacks();
  return { session };
}

/** Returns how many animations it drew. */
async function open(session: Session, frames: number): Promise<number> {
  const panel = document.body.appendChild(document.createElement('div'));
  panel.style.cssText = 'width: 344px; height: 374px';
  const root = createRoot(panel);
  flushSync(() =>
    root.render(
      <SessionProvider session={session}>
        <StickerPickerGrid onSelectSticker={() => undefined} />
      </SessionProvider>,
    ),
  );
  for (let frame = 0; frame < frames; frame += 1) await new Promise(requestAnimationFrame);
  if (!panel.querySelector('img')) throw new Error('The picker shows no stickers');
  const drawn = panel.querySelectorAll('[data-qel-sticker-kind=tgs] > svg:not(.lucide)').length;
  root.unmount();
  panel.remove();
  return drawn;
}
