/*
 * Joins the browser session's server access with the browser's signed media, as one object for
 * media code.
 */
import { browserSession } from '../../core/session/assembly/browserSession';
import { browserSignedMedia } from '../../core/session/browserEnvironment';
import type { MediaAccess } from './mediaAccess';

export const browserMediaAccess: MediaAccess = {
  server: browserSession.environment.server,
  signedMedia: browserSignedMedia,
};
