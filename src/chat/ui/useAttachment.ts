import { useContext, useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../protocol/records';
import { shouldAutoDecryptAttachment } from '../../core/transfer/mediaTypes';
import type { Conversation } from '../conversation';
import type { OpenedFile } from '../files/attachments';
import { NearContext } from './MessageRows';

/** What the body of a file message draws. */
export type AttachmentView =
  /** Too large to load by itself: a card calls `loadAttachmentOnTap`, whose progress is `percent`. */
  | { phase: 'offered'; size: number; percent?: number }
  /** Out of sight: nothing is held, and nothing loads. */
  | { phase: 'idle' }
  | Exclude<OpenedFile, { phase: 'failed' }>
  | { phase: 'failed'; reason?: string; retry: () => void };

const WAITING: OpenedFile = { phase: 'loading', percent: 0 };

/** Holds the file of a message while its row is near the viewport. */
export function useAttachment({ attachments }: Conversation, message: Message): AttachmentView {
  const isNear = useContext(NearContext);
  const isTapped = useStore(attachments.store, ({ wanted }) => wanted.has(message.id));
  const percent = useStore(attachments.store, ({ loading }) => loading[message.id]);
  const realSize = useStore(attachments.store, ({ oversized }) => oversized.get(message.id));
  const [file, setFile] = useState(WAITING);
  const [attempt, setAttempt] = useState(0);
  const needsManualDecrypt = !isTapped && (realSize !== undefined || !shouldAutoDecryptAttachment(message));

  // Before the paint: a cached file shows at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reaction changes the record, not the file; a key that came later changes the name
  useLayoutEffect(() => {
    if (isNear && !needsManualDecrypt) return attachments.open(message, setFile);
    setFile(WAITING);
    return undefined;
  }, [attachments, isNear, needsManualDecrypt, isTapped, message.id, message.fileUrl, message.fileName, attempt]);

  if (needsManualDecrypt) return { phase: 'offered', size: realSize ?? message.fileSize, percent };
  if (!isNear) return { phase: 'idle' };
  const retryAutoDecrypt = () => setAttempt(attempt + 1);
  return file.phase === 'failed' ? { ...file, retry: retryAutoDecrypt } : file;
}
