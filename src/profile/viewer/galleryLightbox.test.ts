/*
 * Checks which pictures of a gallery become pages of the lightbox, what each page carries and at
 * which page it opens.
 */
import { expect, it } from 'vitest';
import { resolveProfileStyle } from '../style/profileStyle';
import { buildProfileGalleryLightbox } from './galleryLightbox';

/**
 * One picture stands in slots 0 and 3, slot 1 is empty and slot 2 is foreign. Slots 0, 3 and 4
 * therefore become pages 0, 1 and 2.
 */
const slots = ['/uploads/a.png', '', 'https://elsewhere.example/b.png', '/uploads/a.png', '/uploads/c.gif'];
const style = resolveProfileStyle({
  galleryTileCaptions: ['', '', '', ' Причал '],
  galleryTileBadges: ['', '', '', 'fire'],
});
const resolveUrl = (path: string) => (path.startsWith('/') ? `http://server${path}` : path);
const open = (url: string, slot?: number) => buildProfileGalleryLightbox({ slots, style }, { url, slot }, resolveUrl);

it("pages through the server's pictures only, each with the caption and badge of its slot", () => {
  expect(open('/uploads/a.png')?.items).toEqual([
    { url: 'http://server/uploads/a.png', fileName: 'a.png' },
    { url: 'http://server/uploads/a.png', fileName: 'a.png', caption: 'Причал', badgeEmoji: '🔥' },
    { url: 'http://server/uploads/c.gif', fileName: 'c.gif' },
  ]);
});

// Slot 3 selects the second copy, and without a slot the first one wins. In the last row slot 0
// holds another picture, so the address decides.
it.each([
  ['http://server/uploads/a.png', 3, 1],
  ['http://server/uploads/a.png', undefined, 0],
  ['http://server/uploads/c.gif', 0, 2],
])('a tap on %s in slot %s opens picture %i', (url, slot, index) => {
  expect(open(url, slot)?.index).toBe(index);
});
