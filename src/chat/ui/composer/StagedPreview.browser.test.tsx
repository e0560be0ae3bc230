/*
 * Checks what a staged file's preview ends up showing: the picture itself, the file icon in its
 * place, or a reduced copy. The outcome is read from the rendered elements, since loading and
 * shrinking happen asynchronously.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { samplePhoto } from '../../../widgets/testing/samplePhoto';
import { NearContext } from '../MessageRows';
import { StagedPreview } from './StagedPreview';

const SVG = 'image/svg+xml';
const svgOf = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`;
/** A GIF of 9000 × 9000 px, of which it fills one. */
const HUGE = Uint8Array.from(atob('R0lGODlhKCMoI4AAAAAAAP///ywAAAAAAQABAAACAkQBADs='), (byte) => byte.charCodeAt(0));

// `shown` is the node name expected in the end. HTML elements report theirs in capitals, so IMG is
// the picture, while svg is the icon that replaces it.
test.each<[name: string, shown: string, type: string, content: BlobPart]>([
  ['a drawing', 'IMG', SVG, svgOf('<rect width="9" height="9"/>')],
  ['a drawing that could unfold', 'svg', SVG, svgOf('<g id="a"/><use href="#a"/>')],
  ['a file that is no picture', 'svg', 'image/jpeg', 'letters'],
  ['a picture that unpacks to hundreds of megabytes', 'svg', 'image/gif', HUGE],
])('%s, saved from a chat and chosen again, shows as %s', async (_, shown, type, content) => {
  // The name has no extension, so only `type` tells what the file claims to be.
  const file = new File([content], 'photo', { type });
  const entry = { id: 'a', file, isImage: true };
  const { container } = await render(<StagedPreview entry={entry} />);
  // Whatever is to be seen in the end.
  await expect
    .poll(() => [...container.children].map((e) => [e.nodeName, getComputedStyle(e).opacity]))
    .toEqual([[shown, '1']]);
});

test('a photo shows as a small copy, made once it comes into sight', async () => {
  const file = new File([await samplePhoto(3000, 2000)], 'озеро.jpg', { type: 'image/jpeg' });
  const preview = (isNear: boolean) => (
    <NearContext value={isNear}>
      <StagedPreview entry={{ id: 'a', file, isImage: true }} />
    </NearContext>
  );
  const { container, rerender } = await render(preview(false));
  const copy = () => container.querySelector('img');
  // Gives a copy made too early the time to appear; checking at once would pass even if the work
  // had begun.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(copy()).toBeNull();
  await rerender(preview(true));
  // The shorter side is brought to 144: 2000 × 0.072 = 144, and 3000 × 0.072 = 216.
  await expect.poll(() => [copy()?.naturalWidth, copy()?.naturalHeight]).toEqual([216, 144]);
});
