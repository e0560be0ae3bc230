import { readFileName } from '../../../protocol/untrusted';
import { PICTURE_NAME } from '../../core/transfer/mediaTypes';

/** A file that waits above the composer. */
export interface StagedAttachment {
  id: string;
  file: File;
  isImage: boolean;
}

const EDITABLE_TYPE = /^image\/(jpeg|png|webp|bmp)$/;
const EDITABLE_NAME = /\.(jpe?g|png|webp|bmp)$/i;

export function isPicture({ type, name }: File): boolean {
  return type.startsWith('image/') || PICTURE_NAME.test(name);
}

/** Only still raster pictures: the photo editor would freeze a GIF and rasterise an SVG. */
export function isEditablePhoto({ type, name }: File): boolean {
  if (type === 'image/gif' || type === 'image/svg+xml') return false;
  return EDITABLE_TYPE.test(type) || EDITABLE_NAME.test(name);
}

/** Pictures from the clipboard may have no name, and a file that came from elsewhere a deceptive one. */
export function nameFile(file: File, now: number): File {
  const name = readFileName(file.name);
  if (name.trim()) return name === file.name ? file : new File([file], name, { type: file.type });
  const extension = /\/([^;]+)/.exec(file.type)?.[1] ?? 'png';
  const type = file.type || 'application/octet-stream';
  return new File([file], `pasted_${now}_${randomLetters(4)}.${extension}`, { type });
}

export function makeId(now: number): string {
  return `${now}_${randomLetters(6)}`;
}

function randomLetters(count: number): string {
  return Math.random()
    .toString(36)
    .slice(2, 2 + count)
    .padEnd(count, '0');
}
