import type { UploadProgress } from '../core/transfer/transfer';
import type { AttachmentKind } from './attachmentKind';

/** What is on its way: "[2/3] озеро.jpg". */
export interface TransferSubject {
  kind: 'file' | 'voice' | 'video_note' | 'forward';
  fileName: string;
  fileSize: number;
  /** Counted from 1. */
  place: number;
  count: number;
}

/** Where a file was asked for: in its message, in the message's menu, or in the room's details. */
export type FileOrigin = 'message' | 'menu' | 'details';

/** Where the layouts treat an open conversation differently. The one implementation reads this record. */
export interface ChatPolicy {
  /** Closer than this to its end, the list follows new messages. */
  nearBottomPx: number;
  /** The composer's field grows with its text between these heights. */
  fieldPx: { min: number; max: number };
  /** Enter sends in windows wider than this, and breaks the line in others. */
  enterSendsAbovePx: number;
  /** A text typed beside staged files is a message of its own, or the caption of the first file. */
  textWithFiles: 'alone' | 'as caption';
  /** A quotation of a poll or note names its kind first, or shows its text where it has one. */
  quotes: 'kind first' | 'text first';
  notesCarryReply: boolean;
  notesDownloadable: boolean;
  /** A tap that loads one of these also puts it on the device. */
  loadAlsoSaves: readonly AttachmentKind[];
  typingNames: 'count' | 'list';
  /** Where the media lists of a room come from. */
  mediaFrom: 'latest' | 'loaded';
  texts: ChatTexts;
}

/** A missing text means silence. Texts of failures stand in for errors that have no words for people. */
export interface ChatTexts {
  olderNotLoaded?: string;
  quoteNotLoaded?: string;
  textNotSent: string;
  emptyEdit?: string;
  edited?: string;
  captionEdited?: string;
  notEdited: string;
  emptyFile(name: string): string;
  largeFile(name: string): string;
  upload(subject: TransferSubject, phase: UploadProgress['phase'], isDev: boolean): string;
  filesSent?(count: number, isDev: boolean): string;
  uploadCancelled?: string;
  filesNotSent: string;
  noteNotSent: string;
  forwarded(roomNames: readonly string[]): string;
  saving?(isDev: boolean): string;
  fileNotLoaded(origin: FileOrigin, isDev: boolean): string;
  notSaved(origin: FileOrigin): string;
  pollCreated?: string;
  pollNotCreated: string;
  notVoted: string;
  pollClosed?: string;
  reactionRefused?: string;
  deleted?: string;
  pinNotChanged: string;
}

const UPLOAD_TEXTS = {
  preparing: { plain: 'Подготовка…', dev: 'Шифрование…' },
  uploading: { plain: 'Отправка файла', dev: 'Шифрование и отправка' },
  retrying: { plain: 'Отправка файла повтор…', dev: 'Шифрование и отправка повтор…' },
  finalizing: { plain: 'Завершение…', dev: 'Завершение шифрования…' },
} satisfies Record<UploadProgress['phase'], object>;

const describeUnopenedFile = (isDev: boolean) => (isDev ? 'Ошибка расшифровки файла' : 'Не удалось загрузить файл');

export const compactChat: ChatPolicy = {
  nearBottomPx: 120,
  fieldPx: { min: 26, max: 120 },
  enterSendsAbovePx: 768,
  textWithFiles: 'alone',
  quotes: 'kind first',
  notesCarryReply: false,
  notesDownloadable: true,
  loadAlsoSaves: ['document'],
  typingNames: 'count',
  mediaFrom: 'latest',
  texts: {
    olderNotLoaded: 'Не удалось загрузить ранние сообщения',
    textNotSent: 'Ошибка отправки',
    edited: 'Сообщение изменено',
    captionEdited: 'Подпись изменена',
    notEdited: 'Ошибка редактирования',
    emptyFile: (name) => `Файл «${name}» пустой (0 байт)`,
    largeFile: (name) => `Файл «${name}» превышает 5 ГБ`,
    upload: (_, phase, isDev) => UPLOAD_TEXTS[phase][isDev ? 'dev' : 'plain'],
    filesSent: (count, isDev) => {
      if (count > 1) return `Отправлено файлов: ${count}`;
      return isDev ? 'Файл зашифрован и отправлен' : 'Файл отправлен';
    },
    uploadCancelled: 'Загрузка отменена',
    filesNotSent: 'Ошибка загрузки файла',
    noteNotSent: 'Ошибка отправки записи',
    forwarded: (names) => (names.length > 1 ? `Переслано в ${names.length} чата(ов)` : `Переслано в «${names[0]}»`),
    saving: (isDev) => (isDev ? 'Расшифровка и скачивание...' : 'Скачивание файла...'),
    fileNotLoaded: (origin, isDev) =>
      ({ message: 'Ошибка загрузки файла', menu: 'Ошибка сохранения', details: describeUnopenedFile(isDev) })[origin],
    notSaved: (origin) => (origin === 'menu' ? 'Ошибка сохранения' : 'Ошибка сохранения файла'),
    pollCreated: 'Опрос создан',
    pollNotCreated: 'Ошибка создания опроса',
    notVoted: 'Не удалось проголосовать',
    pollClosed: 'Опрос закрыт',
    deleted: 'Сообщение удалено',
    pinNotChanged: 'Не удалось изменить закрепление',
  },
};

export const wideChat: ChatPolicy = {
  nearBottomPx: 100,
  fieldPx: { min: 28, max: 130 },
  enterSendsAbovePx: 0,
  textWithFiles: 'as caption',
  quotes: 'text first',
  notesCarryReply: true,
  notesDownloadable: false,
  loadAlsoSaves: ['document', 'picture', 'audio'],
  typingNames: 'list',
  mediaFrom: 'loaded',
  texts: {
    quoteNotLoaded: 'Сообщение находится в более ранней истории чата',
    textNotSent: 'Не удалось отправить сообщение',
    emptyEdit: 'Текст сообщения не может быть пустым',
    notEdited: 'Не удалось отредактировать сообщение',
    emptyFile: (name) => `Файл «${name}» пустой (0 байт).`,
    largeFile: (name) => `Файл «${name}» превышает максимальный размер 5 ГБ.`,
    upload: ({ kind, fileName, place, count }) => {
      if (kind === 'voice') return 'Голосовое сообщение';
      if (kind === 'video_note') return 'Видео-кружочек';
      return `${count > 1 ? `[${place}/${count}] ` : ''}${fileName || 'медиа'}`;
    },
    filesNotSent: 'Не удалось отправить файл',
    noteNotSent: 'Не удалось отправить запись',
    forwarded: (names) => (names.length > 1 ? `Сообщение переслано в чаты: ${names.length}` : 'Сообщение переслано'),
    fileNotLoaded: (_, isDev) => describeUnopenedFile(isDev),
    notSaved: () => 'Не удалось загрузить файл',
    pollNotCreated: 'Не удалось создать опрос',
    notVoted: 'Не удалось проголосовать в опросе',
    reactionRefused: 'Не удалось поставить реакцию',
    pinNotChanged: 'Не удалось обновить закрепление',
  },
};
