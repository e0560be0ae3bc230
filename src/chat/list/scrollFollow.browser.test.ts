/*
 * Runs the real scrolling of a conversation, with plain rows of a fixed height, and asks for the
 * same message once per frame.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openConversation } from '../testing/testConversation';
import { rowElementId } from './rowsInView';

const nextFrame = () => new Promise(requestAnimationFrame);

test('a message comes into the middle, though each letter of a quick search asks for it again', async () => {
  const { follow } = openConversation().conversation;
  const scroller = document.body.appendChild(document.createElement('div'));
  scroller.style.cssText = 'position: relative; height: 400px; overflow: auto';
  const rows = Array.from({ length: 30 }, (_, index) => `<div id="${rowElementId(`${index}`)}" style="height: 40px">`);
  scroller.innerHTML = `<div>${rows.join('</div>')}</div></div>`;
  const detach = follow.attach(scroller);
  onTestFinished(() => {
    detach?.();
    scroller.remove();
  });

  for (const _ of 'метро') {
    // Each call restarts the smooth scroll from wherever the last one has got to, yet must aim at
    // the same place.
    follow.reveal('15');
    await nextFrame();
  }
  // Row 15 begins at 600 px; centring its 40 px in 400 leaves 180 above it, hence 420.
  await expect.poll(() => Math.round(scroller.scrollTop)).toBe(15 * 40 - 180);
});
