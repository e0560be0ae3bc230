import { browserSession } from '../../core/session/browserSession';
import { browserSignedMedia } from '../../core/session/browserSurroundings';
import type { MediaAccess } from './mediaAccess';

export const browserMediaAccess: MediaAccess = {
  server: browserSession.surroundings.server,
  signedMedia: browserSignedMedia,
};
