/*
 * Supplies the shared-media tabs with their texts and formats: words for empty lists, labels,
 * titles and the status of a file. Only the file status and the placeholder depend on the session.
 */
import type { Message } from '../../../protocol/records';
import type { MediaWording } from '../../chat/ui/details/SharedItem';
import { formatFileSize } from '../../widgets/format/size';
import { formatDateTime } from '../../widgets/format/times';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';

const EMPTY = {
  photos: 'В этом чате пока нет отправленных фотографий',
  videos: 'В этом чате пока нет отправленных видео',
  notes: 'В этом чате пока нет голосовых сообщений и видео-кружочков',
  files: 'В этом чате пока нет отправленных файлов',
};

export function useMediaWording(): MediaWording {
  const session = useSession();
  const isDev = useSessionState(({ user }) => user?.isDev);

  const fileStatus = (message: Message, percent?: number) => {
    // Compared with undefined, so a download that has just begun shows 0% and doesn't fall through
    // to the cache check.
    if (percent !== undefined) return `Скачивание ${percent}%`;
    // Opened only to learn whether the file is cached and released at once, so this check keeps no
    // hold on it. Afterwards the result serves as a yes or no.
    const cached = session.openCachedFile(message);
    cached?.release();
    return cached ? formatDateTime(message.createdAt) : 'Скачать';
  };

  return {
    empty: EMPTY,
    formatTime: formatDateTime,
    formatSize: formatFileSize,
    photoLabel: () => 'Открыть фотографию',
    // `||` replaces an empty name as well as a missing one.
    videoTitle: ({ senderDisplayName }) => senderDisplayName || 'Видео',
    noteTitle: ({ senderDisplayName }) => senderDisplayName || 'Участник',
    fileStatus,
    placeholder: isDev ? '🔒 Расшифровка медиа...' : 'Загрузка медиа...',
  };
}
