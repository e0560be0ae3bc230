import type { FailureTexts } from '../../core/failure';

export type EditorOperation =
  | 'uploadAvatar'
  | 'uploadBanner'
  | 'removeBanner'
  | 'uploadBg'
  | 'removeBg'
  | 'addMedia'
  | 'removeMedia'
  | 'addPanorama'
  | 'deleteBlock'
  | 'save';

/** What the two layouts do differently while a profile is edited. */
export interface ProfileEditorPolicy {
  /** For an error without a sentence of its own. */
  failureTexts: Record<EditorOperation, FailureTexts>;
  /** A refusal without a reason shows as "Ошибка загрузки (500)" instead of the text above. */
  showsStatusCodes: boolean;
  /** The failures that show in the editor's error line, besides those of uploads that can be repeated. */
  inlineFailures: readonly EditorOperation[] | 'all';
  /** Every outcome shows as a notice, except a failed save. */
  showsNotices: boolean;
  /** Several pictures at once, each into a slot chosen here. Otherwise one, which the server may place. */
  uploadsBatches: boolean;
  maxGifMegabytes: number;
  /** Changed names go in a request of their own, before the rest. */
  savesNamesApart: boolean;
  closesWhileSaving: boolean;
}

export const compactEditorPolicy: ProfileEditorPolicy = {
  failureTexts: {
    uploadAvatar: 'Ошибка обновления аватара',
    uploadBanner: 'Ошибка обновления шапки',
    removeBanner: 'Не удалось удалить шапку',
    uploadBg: 'Не удалось загрузить фон профиля',
    removeBg: 'Не удалось удалить свой фон',
    addMedia: 'Не удалось загрузить файл',
    removeMedia: 'Не удалось удалить файл',
    addPanorama: 'Не удалось применить панораму',
    deleteBlock: 'Не удалось удалить блок панорамы',
    save: 'Ошибка сохранения оформления',
  },
  showsStatusCodes: true,
  inlineFailures: ['uploadBg', 'removeBg', 'addPanorama', 'deleteBlock', 'save'],
  showsNotices: true,
  uploadsBatches: false,
  maxGifMegabytes: 15,
  savesNamesApart: true,
  closesWhileSaving: false,
};

export const wideEditorPolicy: ProfileEditorPolicy = {
  failureTexts: {
    ...compactEditorPolicy.failureTexts,
    uploadBg: { refused: 'Не удалось загрузить фон профиля', unreachable: 'Ошибка соединения при загрузке фона' },
    removeBg: { refused: 'Не удалось удалить свой фон', unreachable: 'Ошибка соединения при удалении фона' },
    addMedia: { refused: 'Не удалось загрузить файл', unreachable: 'Ошибка соединения при загрузке фото' },
    addPanorama: { refused: 'Не удалось применить панораму', unreachable: 'Ошибка соединения при применении панорамы' },
    save: { refused: 'Не удалось сохранить оформление', unreachable: 'Ошибка соединения с сервером' },
  },
  showsStatusCodes: false,
  inlineFailures: 'all',
  showsNotices: false,
  uploadsBatches: true,
  maxGifMegabytes: Number.POSITIVE_INFINITY,
  savesNamesApart: false,
  closesWhileSaving: true,
};
