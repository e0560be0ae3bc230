import { getSafeYouTubeOrigin } from './addresses';
import { createBridgeDriver } from './bridgeDriver';
import type { CreateYouTubeDriver } from './driver';
import { createScriptDriver } from './scriptDriver';

/** The script where YouTube takes this page for an embedding site, else the bridge page. */
export const createYouTubeDriver: CreateYouTubeDriver = (container, options) =>
  (getSafeYouTubeOrigin() ? createScriptDriver : createBridgeDriver)(container, options);
