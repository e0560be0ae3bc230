/*
 * Supplies the Russian texts and formats for the lists of shared media, falling back to a general
 * word where a message lacks a name.
 */
import type { MediaWording } from '../../../chat/ui/details/SharedItem';
import { formatSize } from '../../../widgets/format/size';
import { formatListTime } from '../../../widgets/format/times';

export const mediaWording: MediaWording = {
  empty: {
    photos: 'В этом чате пока нет фотографий',
    videos: 'В этом чате пока нет видео',
    notes: 'В этом чате пока нет голосовых и кружочков',
    files: 'В этом чате пока нет файлов и документов',
  },
  formatTime: formatListTime,
  formatSize,
  // An empty file name counts as missing, hence `||`.
  photoLabel: ({ fileName }) => fileName || 'Открыть фотографию',
  videoTitle: ({ fileName }) => fileName || 'Видео',
  noteTitle: ({ senderDisplayName, senderUsername }) => senderDisplayName || senderUsername || 'Участник',
  // Compared with undefined because 0 is a real progress: it has to read «Загрузка 0%», not the
  // time.
  fileStatus: ({ createdAt }, percent) => (percent === undefined ? formatListTime(createdAt) : `Загрузка ${percent}%`),
};
