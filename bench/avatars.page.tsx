import { createRoot } from 'react-dom/client';
import '../src/settings/themes/css/ocean.css';
import '../src/widgets/look/scale.css';
import { Avatar } from '../src/widgets/avatar/Avatar';
import type { FrameId } from '../src/widgets/avatar/frames';
import { SessionProvider } from '../src/widgets/session/SessionProvider';
import { standInSession } from '../src/widgets/testing/standInSession';
import { compareSpeed } from './compareSpeed';

const ANIMATED: FrameId[] = [
  ...(['prism-spin', 'plasma-pulse', 'ember-glow', 'synthwave-ring', 'toxic-pulse', 'holo-glass'] as const),
  ...(['cyber-hud', 'royal-crown', 'dragon-flame', 'galactic-vortex', 'blood-moon'] as const),
];
const FRAMES = 60;
const STEP_PX = 80;

export async function scrolling(count: number): Promise<number> {
  const own = await showList(count, (index) => ANIMATED[index % ANIMATED.length]);
  const bare = await showList(count, () => undefined);
  return compareSpeed({ own: () => scroll(own), bare: () => scroll(bare) });
}

async function showList(count: number, frameOf: (index: number) => FrameId | undefined): Promise<HTMLElement> {
  const list = document.createElement('div');
  list.style.cssText = 'height: 800px; overflow: auto; display: none';
  document.body.append(list);
  createRoot(list).render(
    <SessionProvider session={standInSession()}>
      {Array.from({ length: count }, (_, index) => (
        <div key={String(index)} style={{ display: 'flex', gap: 12, padding: '8px 16px' }}>
          <Avatar name={`Участник ${index}`} frameId={frameOf(index)} />
          Участник {index}
        </div>
      ))}
    </SessionProvider>,
  );
  while (list.childElementCount < count) await nextFrame();
  return list;
}

/** Only this list is on the page. Frames come at the pace of the screen: what counts is whether some are missed. */
async function scroll(list: HTMLElement): Promise<void> {
  list.style.display = '';
  list.scrollTop = 0;
  for (let frame = 0; frame < FRAMES; frame += 1) {
    list.scrollTop += STEP_PX;
    await nextFrame();
  }
  list.style.display = 'none';
}

function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame);
}
