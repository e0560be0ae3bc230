import { browserSession } from '../../../../src/core/session/assembly/browserSession';
import { loadConnections } from '../../../../src/core/session/browserEnvironment';
import { isWhole, makeFile } from './contents';

/** A page without a screen: the test does through `session` whatever a person would. */
Object.assign(window, { session: browserSession, makeFile, isWhole });
await loadConnections();
await browserSession.start();
