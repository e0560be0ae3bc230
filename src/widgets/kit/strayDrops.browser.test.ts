/*
 * Sends made-up drag events to a paragraph and a textarea and checks which ones the listeners on
 * `window` cancel. Only a link over a field is left to the browser.
 */
import { expect, test } from 'vitest';
import { refuseStrayDrops } from './strayDrops';

refuseStrayDrops();

const file = () => new File(['шхеры'], 'карта.txt');

test.each([
  { what: 'a file on the page', place: 'p', item: file(), isRefused: true },
  { what: 'a link on the page', place: 'p', item: 'https://example.org', isRefused: true },
  { what: 'a file on a field', place: 'textarea', item: file(), isRefused: true },
  { what: 'a link on a field', place: 'textarea', item: 'https://example.org', isRefused: false },
])('$what is refused: $isRefused', ({ place, item, isRefused }) => {
  const dataTransfer = new DataTransfer();
  // A string item adds its own type to `types`, while a file adds "Files", which `carriesFiles`
  // looks for.
  if (typeof item === 'string') dataTransfer.items.add(item, 'text/uri-list');
  else dataTransfer.items.add(item);
  const element = document.body.appendChild(document.createElement(place));
  for (const type of ['dragover', 'drop']) {
    // Without `bubbles` the event wouldn't reach `window`; without `cancelable`,
    // `defaultPrevented` would stay false.
    const event = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
    element.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(isRefused);
  }
});
