import type { FailureTexts } from '../core/failure';
import type { Batch } from '../core/session/upload';
import type { UploadProgress } from '../core/transfer/transfer';
import type { AttachmentKind } from './attachmentKind';
import { compactMessages, type MessagePolicy, wideMessages } from './messagePolicy';

/** What is being uploaded: "[2/3] озеро.jpg". */
export interface TransferSubject {
  kind: Batch['kind'];
  fileName: string;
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
  /** A quotation of a poll or note names its kind first, or shows its text where it has one. */
  quotes: 'kind first' | 'text first';
  notesCarryReply: boolean;
  /** A sticker is an upload like any other: queued, shown in the bar, with the reply. Or it goes out at once, alone. */
  stickerSending: 'as upload' | 'at once';
  /** A reply that ends an edit starts with the edited text, unless that would overwrite a draft. */
  replyKeepsEditedText: boolean;
  notesDownloadable: boolean;
  /** A tap that loads one of these also puts it on the device. */
  loadAlsoSaves: readonly AttachmentKind[];
  /** The same for a video that is loaded from the room's details. */
  detailsSaveVideo: boolean;
  /** Saving a file that doesn't load by itself also shows it in its message. */
  saveAlsoShows: boolean;
  typingNames: 'count' | 'list';
  /** Others see the user typing during an edit too. */
  editCountsAsTyping: boolean;
  /** Where the media lists of a room come from. */
  mediaFrom: 'latest' | 'loaded';
  /** A notice says where a saved file went. */
  announcesSavedFile: boolean;
  /** What the viewer calls a photo without a name. */
  unnamedPhoto(now: number): string;
  /** What a file without a name is saved as. */
  nameForSaving(kind: AttachmentKind, origin: FileOrigin, now: number): string;
  messages: MessagePolicy;
  texts: ChatTexts;
}

/** A missing text means silence. A failure text is the fallback for an error without a sentence of its own. */
export interface ChatTexts {
  olderNotLoaded?: string;
  quoteNotLoaded?: string;
  textNotSent: string;
  emptyEdit?: string;
  edited?: string;
  captionEdited?: string;
  notEdited: FailureTexts;
  emptyFile(name: string): string;
  largeFile(name: string): string;
  upload(subject: TransferSubject, phase: UploadProgress['phase'], isDev: boolean): string;
  filesSent?(count: number, isDev: boolean): string;
  uploadCancelled?: string;
  filesNotSent: string;
  noteNotSent: string;
  stickerNotSent: string;
  forwarded(roomNames: readonly string[]): string;
  notForwarded: string;
  /** Its download or decryption failed. */
  forwardedFileNotOpened(isDev: boolean): string;
  /** Its decrypted copy could not be read. */
  forwardedFileNotRead(isDev: boolean): string;
  /** Tells developers which chat of a forward has no key. Everybody else gets the usual texts. */
  forwardKeyMissing?: { source: string; target: string };
  pollInDirectChat: string;
  saving?(isDev: boolean): string;
  fileNotLoaded(request: { origin: FileOrigin; saves: boolean }, isDev: boolean): string;
  notSaved(origin: FileOrigin): string;
  pollCreated?: string;
  pollNotCreated: string;
  notVoted: FailureTexts;
  pollNotClosed: FailureTexts;
  pollClosed?: string;
  reactionRefused?: string;
  deleted?: string;
  notDeleted: FailureTexts;
  /** From a message's own actions. */
  pinNotChanged: FailureTexts;
  /** From the pinned banner. */
  notUnpinned: FailureTexts;
}

const UPLOAD_TEXTS = {
  preparing: { plain: 'Подготовка…', dev: 'Шифрование…' },
  uploading: { plain: 'Отправка файла', dev: 'Шифрование и отправка' },
  waiting: { plain: 'Ждёт связи…', dev: 'Ждёт связи…' },
  retrying: { plain: 'Отправка файла повтор…', dev: 'Шифрование и отправка повтор…' },
  finalizing: { plain: 'Завершение…', dev: 'Завершение шифрования…' },
} satisfies Record<UploadProgress['phase'], object>;

/** Empty where the file's own name stands. */
const UPLOAD_NAMES = {
  file: '',
  forward: '',
  sticker: 'Стикер',
  voice: 'Голосовое сообщение',
  video_note: 'Видео-кружочек',
} satisfies Record<TransferSubject['kind'], string>;

const describeUnopenedFile = (isDev: boolean) => (isDev ? 'Ошибка расшифровки файла' : 'Не удалось загрузить файл');

export const compactChat: ChatPolicy = {
  nearBottomPx: 120,
  fieldPx: { min: 26, max: 120 },
  enterSendsAbovePx: 768,
  quotes: 'kind first',
  notesCarryReply: false,
  stickerSending: 'at once',
  replyKeepsEditedText: false,
  notesDownloadable: true,
  loadAlsoSaves: ['document'],
  detailsSaveVideo: false,
  saveAlsoShows: false,
  typingNames: 'count',
  editCountsAsTyping: false,
  mediaFrom: 'latest',
  announcesSavedFile: true,
  unnamedPhoto: () => 'photo.png',
  nameForSaving: (kind, _, now) => {
    if (kind === 'picture') return `photo_${now}.png`;
    if (kind === 'video') return `video_${now}.mp4`;
    return kind === 'audio' ? `audio_${now}.mp3` : `qel_${now}.bin`;
  },
  messages: compactMessages,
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
    stickerNotSent: 'Ошибка отправки стикера',
    forwarded: (names) => (names.length > 1 ? `Переслано в ${names.length} чата(ов)` : `Переслано в «${names[0]}»`),
    notForwarded: 'Ошибка пересылки',
    forwardedFileNotOpened: (isDev) =>
      isDev ? 'Не удалось расшифровать вложение для пересылки' : 'Не удалось загрузить вложение для пересылки',
    forwardedFileNotRead: () => 'Не удалось загрузить файл для пересылки',
    pollInDirectChat: 'Опросы нельзя отправлять в личные сообщения',
    saving: (isDev) => (isDev ? 'Расшифровка и скачивание...' : 'Скачивание файла...'),
    fileNotLoaded: ({ origin }, isDev) =>
      ({ message: 'Ошибка загрузки файла', menu: 'Ошибка сохранения', details: describeUnopenedFile(isDev) })[origin],
    notSaved: (origin) => (origin === 'menu' ? 'Ошибка сохранения' : 'Ошибка сохранения файла'),
    pollCreated: 'Опрос создан',
    pollNotCreated: 'Ошибка создания опроса',
    notVoted: 'Не удалось проголосовать',
    pollNotClosed: 'Не удалось закрыть опрос',
    pollClosed: 'Опрос закрыт',
    deleted: 'Сообщение удалено',
    notDeleted: 'Не удалось удалить сообщение',
    pinNotChanged: 'Не удалось изменить закрепление',
    notUnpinned: 'Не удалось открепить сообщение',
  },
};

export const wideChat: ChatPolicy = {
  nearBottomPx: 100,
  fieldPx: { min: 28, max: 130 },
  enterSendsAbovePx: 0,
  quotes: 'text first',
  notesCarryReply: true,
  stickerSending: 'as upload',
  replyKeepsEditedText: true,
  notesDownloadable: false,
  loadAlsoSaves: ['document', 'picture', 'audio'],
  detailsSaveVideo: true,
  saveAlsoShows: true,
  typingNames: 'list',
  editCountsAsTyping: true,
  mediaFrom: 'loaded',
  announcesSavedFile: false,
  unnamedPhoto: (now) => `qel_photo_${now}.png`,
  nameForSaving: (kind, origin, now) => {
    if (kind === 'picture') return `photo_${now}.png`;
    if (origin !== 'message') return `file_${now}`;
    if (kind === 'video') return `video_${now}.mp4`;
    return kind === 'audio' ? 'audio' : `qel_file_${now}`;
  },
  messages: wideMessages,
  texts: {
    quoteNotLoaded: 'Сообщение находится в более ранней истории чата',
    textNotSent: 'Не удалось отправить сообщение',
    emptyEdit: 'Текст сообщения не может быть пустым',
    notEdited: {
      refused: 'Не удалось отредактировать сообщение',
      unreachable: 'Ошибка соединения при редактировании сообщения',
    },
    emptyFile: (name) => `Файл «${name}» пустой (0 байт).`,
    largeFile: (name) => `Файл «${name}» превышает максимальный размер 5 ГБ.`,
    upload: ({ kind, fileName, place, count }, phase, isDev) => {
      const isFetching = kind === 'forward' && place === 1 && phase === 'preparing';
      if (isFetching) return fileName || (isDev ? 'Пересылка медиа (E2EE)...' : 'Подготовка медиа...');
      return UPLOAD_NAMES[kind] || `${count > 1 ? `[${place}/${count}] ` : ''}${fileName || 'медиа'}`;
    },
    filesNotSent: 'Не удалось отправить файл',
    noteNotSent: 'Не удалось отправить запись',
    stickerNotSent: 'Не удалось отправить стикер',
    forwarded: (names) => (names.length > 1 ? `Сообщение переслано в чаты: ${names.length}` : 'Сообщение переслано'),
    notForwarded: 'Не удалось переслать сообщение',
    forwardedFileNotOpened: () => 'Не удалось загрузить медиа',
    forwardedFileNotRead: (isDev) =>
      isDev ? 'Не удалось прочитать расшифрованное медиа' : 'Не удалось загрузить медиа',
    forwardKeyMissing: {
      source: 'Не найден ключ исходного чата для расшифровки медиа',
      target: 'Не найден ключ шифрования (E2EE) для выбранного чата',
    },
    pollInDirectChat: 'Опросы можно пересылать только в группы и каналы',
    fileNotLoaded: ({ saves }) => (saves ? 'Не удалось загрузить файл' : 'Не удалось загрузить медиа'),
    notSaved: () => 'Не удалось загрузить файл',
    pollNotCreated: 'Не удалось создать опрос',
    notVoted: {
      refused: 'Не удалось проголосовать в опросе',
      unreachable: 'Ошибка соединения при голосовании в опросе',
    },
    pollNotClosed: { refused: 'Не удалось закрыть опрос', unreachable: 'Ошибка соединения при закрытии опроса' },
    reactionRefused: 'Не удалось поставить реакцию',
    notDeleted: { refused: 'Не удалось удалить сообщение', unreachable: 'Ошибка соединения при удалении сообщения' },
    pinNotChanged: {
      refused: 'Не удалось обновить закрепление',
      unreachable: 'Ошибка соединения при закреплении сообщения',
    },
    notUnpinned: { refused: 'Не удалось открепить сообщение', unreachable: 'Ошибка соединения при откреплении' },
  },
};
