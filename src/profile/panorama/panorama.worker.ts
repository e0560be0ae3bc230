import { failureText } from '../../core/failure';
import { type CutPicture, cutPicture } from './cutPicture';
import type { CutShape } from './tileRects';

export interface CutRequest {
  file: File;
  shape: CutShape;
}

/** An error loses its class on the way to the page, so only its sentence travels; empty when it has none. */
export type CutReply = CutPicture | { error: string };

self.onmessage = async ({ data }: MessageEvent<CutRequest>) => {
  const reply: CutReply = await cutPicture(data.file, data.shape).catch((error) => ({ error: failureText(error, '') }));
  self.postMessage(reply);
};
