/*
 * Names the recorder, the poll form, the emoji grid, the forward form and the photo editor only
 * inside dynamic imports, each handed to `fetchedOnUse` as a function that picks the component
 * from its module.
 */
import { fetchedOnUse } from './fetchedOnUse';

export const circleRecorder = fetchedOnUse(
  async () => (await import('../../../widgets/recorder/CircleRecorderModal')).CircleRecorderModal,
);
export const createPoll = fetchedOnUse(
  async () => (await import('../../../widgets/poll/CreatePollModal')).CreatePollModal,
);
export const emojiGrid = fetchedOnUse(async () => (await import('../../../widgets/emoji/EmojiGrid')).EmojiGrid);
export const forward = fetchedOnUse(async () => (await import('../../../widgets/forward/ForwardModal')).ForwardModal);
export const photoEditor = fetchedOnUse(
  async () => (await import('../../../widgets/photo/PhotoEditorModal')).PhotoEditorModal,
);
