import { browserSignedMedia } from '../../core/session/browserEnvironment';
import { browserSession } from '../../core/session/browserSession';
import type { MediaAccess } from './mediaAccess';

export const browserMediaAccess: MediaAccess = {
  server: browserSession.environment.server,
  signedMedia: browserSignedMedia,
};
