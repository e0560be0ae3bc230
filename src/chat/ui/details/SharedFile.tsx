/*
 * Lists a shared file as a card that downloads it when clicked, with the progress read from the
 * attachments store by message id.
 */
import { FileText } from 'lucide-react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { FileCard } from '../message/FileCard';
import type { SharedItemProps } from './SharedItem';

export function SharedFile({ message, conversation: { attachments }, wording }: SharedItemProps) {
  const percent = useStore(attachments.store, ({ loading }) => loading[message.id]);
  // Compared with `undefined` because 0 percent is a running download too. The card then has no
  // `onClick`, so a second click starts nothing.
  const isLoading = percent !== undefined;
  const status = wording.fileStatus(message, isLoading ? Math.round(percent) : undefined);
  const save = () => {
    haptic();
    void attachments.downloadAttachment(message, 'details');
  };
  return (
    <li>
      <FileCard
        icon={FileText}
        message={message}
        hint={`${wording.formatSize(message.fileSize)} • ${status}`}
        percent={percent}
        onClick={isLoading ? undefined : save}
      />
    </li>
  );
}
