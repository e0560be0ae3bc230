/*
 * Checks when fetchFile takes a body for a web page and refuses it, when the same markup passes as
 * a file, and how the other failures read. Hand-made responses stand in for the network, and their
 * bodies come one byte per chunk, so the search for the first character has to go on across
 * chunks.
 */
import { expect, test } from 'vitest';
import { Unreachable } from '../failure';
import { fetchFile } from './fetchFile';

const ADDRESS = 'https://qel.example/uploads/1';

/** Byte by byte, as the slowest network brings it. */
function respond(text: string, type?: string): typeof fetch {
  // Built once per call of respond, and a stream can be read only once: every fetchFile needs a
  // respond of its own.
  const body = new ReadableStream<Uint8Array>({
    start(stream) {
      for (const byte of new TextEncoder().encode(text)) stream.enqueue(Uint8Array.of(byte));
      stream.close();
    },
  });
  return async () => new Response(body, { headers: type ? { 'Content-Type': type } : {} });
}

// The second case starts with an encoding mark, a line end, a tab and a space, all skipped before
// the first character counts.
test.each([
  ['<!doctype html>', 'text/html; charset=utf-8'],
  ['\ufeff\r\n\t <?xml version="1.0"?><html>', 'application/xhtml+xml'],
  ['\n\n<html>', undefined],
])('%j of the type %s is the page of a Wi-Fi login', async (text, type) => {
  await expect(fetchFile(respond(text, type), ADDRESS)).rejects.toBeInstanceOf(Unreachable);
});

// The first two pass by their type, the third because it starts with a letter, the last because
// nothing but blanks comes.
test.each([
  ['<svg/>', 'image/svg+xml'],
  ['<html>', 'application/octet-stream'],
  ['a < b', 'text/plain'],
  [' \n', undefined],
])('%j of the type %s is a file, and arrives whole', async (text, type) => {
  // The texts are ASCII, so their length is their size in bytes: a file exactly as large as the
  // limit still passes.
  for (const maxBytes of [undefined, text.length]) {
    const file = await fetchFile(respond(text, type), ADDRESS, { maxBytes });
    expect([await file.text(), file.type]).toEqual([text, type ?? '']);
  }
});

test('a page is a file when this device holds it, or when its name says so', async () => {
  const url = URL.createObjectURL(new Blob(['<html>'], { type: 'text/html' }));
  const held = await fetchFile(fetch, url);
  const named = await fetchFile(respond('<html>', 'text/html'), ADDRESS, { fileName: 'Отчёт.HTM' });
  expect([await held.text(), await named.text()]).toEqual(['<html>', '<html>']);
});

test('what is missing or too large fails with a sentence', async () => {
  const missing = async () => new Response(null, { status: 404 });
  await expect(fetchFile(missing, ADDRESS)).rejects.toThrow('Не удалось загрузить файл (HTTP 404)');
  await expect(fetchFile(missing, ADDRESS, { failure: 'Нет стикера' })).rejects.toThrow('Нет стикера');
  await expect(fetchFile(respond('12345'), ADDRESS, { maxBytes: 4 })).rejects.toThrow('Не удалось загрузить файл');
});

test('a file without an end is given up, also when somebody has asked for it', async () => {
  // With 4 MiB a piece, 64 pieces just reach the default limit of 256 MiB, and the 65th ends the
  // reading.
  const piece = new Uint8Array(4 * 1024 * 1024);
  const endless = async () => new Response(new ReadableStream({ pull: (stream) => stream.enqueue(piece) }));
  await expect(fetchFile(endless, ADDRESS)).rejects.toThrow('Не удалось загрузить файл');
});
