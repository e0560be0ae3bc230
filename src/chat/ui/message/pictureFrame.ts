import type { CSSProperties } from 'react';
import type { PictureSize } from '../../files/attachments';

/** Most pictures are about this wide: until theirs is known, the place is kept for one like that. */
const USUAL: PictureSize = { width: 240, height: 180 };

/** The place that a picture or film takes in its bubble, before and after it is there. */
export function placeFor({ width, height } = USUAL): CSSProperties {
  return { width, aspectRatio: `${width} / ${height}` };
}
