/*
 * Shows the background editor for the file at the queue's index, and nothing when no queue is
 * open.
 */
import { useStore } from 'zustand';
import { StickerBgEditorModal } from '../editor/StickerBgEditorModal';
import { useStudio, useStudioState } from './studio';

/** The background editor, on the current picture of the queue. */
export function QueuedEditor() {
  const { editing } = useStudio();
  const { queue, work, saving } = useStore(editing.store);
  const error = useStudioState((state) => state.error);
  const file = queue?.files[queue.index];
  if (!queue || !file) return null;

  // The key changes with the index, so the next picture gets a fresh editor: a new file in pack p
  // begins as "p-0-new" and goes on as "p-1-new".
  return (
    <StickerBgEditorModal
      key={[queue.packId, queue.index, queue.replaces?.id ?? 'new'].join('-')}
      file={file}
      kept={work}
      queueIndex={queue.index + 1}
      queueTotal={queue.files.length}
      autoCutOnOpen={queue.autoCut}
      saving={saving}
      error={error}
      onSave={editing.save}
      onSkip={editing.skip}
      onClose={editing.close}
    />
  );
}
