import { fileTypeFromBuffer } from 'file-type';
import { TYPE_SAMPLE_BYTES } from '../../media/mediaType';

/** By the type of the bytes. Providers go by a file's name, and know only these endings. */
const ENDINGS: Record<string, string> = {
  wav: 'wav',
  webm: 'webm',
  ogg: 'ogg',
  oga: 'ogg',
  opus: 'ogg',
  m4a: 'm4a',
  mp4: 'm4a',
  mp3: 'mp3',
};

/** Recognition models were trained on subtitles, and hear their closing credits in noise. */
const INVENTED_CREDITS =
  /^(?:продолжение следует|спасибо за просмотр|субтитры (?:с?делал|создавал|подготовил)[аи]?(?: \S+){0,3}|редактор субтитров(?: \S+){0,8})$/;

/** Named as its bytes are; null for anything but sound that providers read. */
export async function soundFile(bytes: Uint8Array): Promise<File | null> {
  const type = await fileTypeFromBuffer(bytes.subarray(0, TYPE_SAMPLE_BYTES)).catch(() => undefined);
  const ending = type && ENDINGS[type.ext];
  return ending ? new File([new Uint8Array(bytes)], `speech.${ending}`, { type: type.mime }) : null;
}

/** False for a text without words, and for what a model makes of a cough. */
export function isSpeech(recognised: string): boolean {
  const words = recognised.toLowerCase().match(/[\p{L}\p{N}]+/gu);
  return words !== null && !INVENTED_CREDITS.test(words.join(' '));
}
