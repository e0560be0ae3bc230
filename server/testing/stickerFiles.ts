import { gzipSync } from 'node:zlib';

const bytesOf = (text: string) => Buffer.from(text, 'latin1');

/** Just enough of each kind for the server to recognise it. No browser can show them. */
export const STICKER_FILES = {
  png: bytesOf('\x89PNG\r\n\x1a\n picture'),
  jpg: bytesOf('\xff\xd8\xff picture'),
  gif: bytesOf('GIF89a\x01\0\x01\0 picture'),
  webp: bytesOf('RIFF\0\0\0\0WEBP picture'),
  webm: bytesOf('\x1a\x45\xdf\xa3\x9f\x42\x82\x84webm film'),
  tgs: gzipSync(JSON.stringify({ v: '5.5.2', layers: [] })),
};

/** Name and type always claim a PNG: only the bytes may count. */
export function fileForm(field: string, bytes: Uint8Array | string, texts: Record<string, string> = {}): FormData {
  const form = new FormData();
  form.append(field, new Blob([Buffer.from(bytes)], { type: 'image/png' }), 'picture.png');
  for (const [name, text] of Object.entries(texts)) form.append(name, text);
  return form;
}
