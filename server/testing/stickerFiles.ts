import { gzipSync } from 'node:zlib';

const bytesOf = (text: string) => Buffer.from(text, 'latin1');

/** Just enough of each kind for the server to recognise it, and to find its size. No browser can show them. */
export const STICKER_FILES = {
  png: bytesOf('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01 picture'),
  jpg: bytesOf('\xff\xd8\xff\xc0\0\x0b\x08\0\x01\0\x01 picture'),
  gif: bytesOf('GIF89a\x01\0\x01\0 picture'),
  webp: bytesOf('RIFF\0\0\0\0WEBPVP8 \x0a\0\0\0\0\0\0\0\0\0\x01\0\x01\0 picture'),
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
