/** Everything heavy of a call: it reaches the page in one piece, once somebody is signed in. */

export { acquireNativeScreenStream } from '../manager/video/nativeScreenStream';
export { WebRtcVoiceManager } from '../manager/WebRtcVoiceManager';
export { prepareNoiseSuppression } from '../noise/noiseWorker';
export { createStudioMicPipeline } from '../noise/studioMicPipeline';
