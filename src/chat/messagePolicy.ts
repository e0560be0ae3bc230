import { PLACEHOLDERS } from '../../protocol/crypto/texts';
import { formatFileSize, formatSize } from '../widgets/format/size';
import type { AttachmentKind } from './attachmentKind';

/** Where the layouts draw or word a message differently. Sizes are CSS variables: see `ui/message/README.md`. */
export interface MessagePolicy {
  /** A picture's time stands on the picture or at the end of its caption, not on a line below both. */
  metaInsidePicture: boolean;
  /** A line under a video has its name, size and download button. */
  videoHasFileLine: boolean;
  /** A video that waits for a tap can also be saved without being shown. */
  offeredVideoHasSaveButton: boolean;
  /** Search hits are also marked in file names and in the forwarded line. */
  highlightsNames: boolean;
  formatSize(bytes: number): string;
  /** The tooltip of "изм.". */
  editedHint?(time: string): string;
  /** The tooltip of a sticker. */
  stickerHint?: string;
  /** Stands on the card of a file without a name. */
  unnamedFile(kind: AttachmentKind): string;
  /** What a tap on a file that doesn't load by itself will do. */
  tapToLoad(kind: AttachmentKind): string;
  loadingAfterTap(percent: number, isDev: boolean): string;
  loadingInBackground(percent: number, isDev: boolean): string;
  loadFailed(isDev: boolean): string;
  /** Replaces the failure and its retry button while the room's key is missing. */
  lockedFile?: string;
  videoNotPlayable(fileName: string): string;
}

export const compactMessages: MessagePolicy = {
  metaInsidePicture: false,
  videoHasFileLine: true,
  offeredVideoHasSaveButton: false,
  highlightsNames: false,
  formatSize,
  unnamedFile: () => 'Файл',
  tapToLoad: () => 'Нажмите, чтобы загрузить',
  loadingAfterTap: (percent, isDev) => `${isDev ? 'Расшифровка' : 'Загрузка'}: ${percent}%`,
  loadingInBackground: (percent, isDev) => {
    const text = isDev ? 'Расшифровка медиа...' : 'Загрузка медиа...';
    return percent > 0 && percent < 100 ? `${text} ${percent}%` : text;
  },
  loadFailed: (isDev) => (isDev ? 'Ошибка расшифровки файла' : 'Не удалось загрузить файл'),
  videoNotPlayable: () => 'Не удалось воспроизвести видео в плеере',
};

const WIDE_CARDS: Partial<Record<AttachmentKind, { name: string; action: string }>> = {
  picture: { name: 'Фотография', action: 'Загрузить фото' },
  video: { name: 'Видео', action: 'Загрузить видео' },
};

export const wideMessages: MessagePolicy = {
  metaInsidePicture: true,
  videoHasFileLine: false,
  offeredVideoHasSaveButton: true,
  highlightsNames: true,
  formatSize: formatFileSize,
  editedHint: (time) => `Изменено ${time}`,
  stickerHint: 'Нажмите, чтобы добавить стикер в свою коллекцию',
  unnamedFile: (kind) => WIDE_CARDS[kind]?.name ?? 'Файл',
  tapToLoad: (kind) => WIDE_CARDS[kind]?.action ?? 'Скачать',
  loadingAfterTap: (percent) => `Загрузка ${Math.max(1, percent)}%`,
  loadingInBackground: (_, isDev) => (isDev ? '🔒 Расшифровка медиа...' : 'Загрузка медиа...'),
  loadFailed: (isDev) => (isDev ? 'Не удалось расшифровать медиа' : 'Не удалось загрузить медиа'),
  lockedFile: PLACEHOLDERS.fileName,
  videoNotPlayable: (fileName) => `Не удалось воспроизвести видео${fileName && ` «${fileName}»`} в браузере`,
};
