import { FileText } from 'lucide-react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { formatSize } from '../../../widgets/format/size';
import { formatListTime } from '../../../widgets/format/times';
import { FileCard } from '../message/FileCard';
import type { SharedItemProps } from './SharedItem';

export function SharedFile({ message, conversation: { attachments } }: SharedItemProps) {
  const percent = useStore(attachments.store, ({ loading }) => loading[message.id]);
  const isLoading = percent !== undefined;
  const state = isLoading ? `Загрузка ${Math.round(percent)}%` : formatListTime(message.createdAt);
  const save = () => {
    haptic();
    void attachments.save(message, 'details');
  };
  return (
    <li>
      <FileCard
        icon={FileText}
        message={message}
        hint={`${formatSize(message.fileSize)} • ${state}`}
        percent={percent}
        onClick={isLoading ? undefined : save}
      />
    </li>
  );
}
