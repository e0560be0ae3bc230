import type { Layout } from '../../core/layoutChoice';
import type { DownloadKind } from './updater';

/** Where the layouts treat updates differently. */
export interface UpdatePolicy {
  /** Besides the timer, what leads to a check: the Android app resumes, or the window gets the focus. */
  trigger: 'resume' | 'focus';
  /** The pause before the trigger may check again. From the start of a check, it also begins anew for a new user. */
  pauseCountsFrom: 'finish' | 'start';
  showsFailuresAs: 'toast' | 'notice';
  /** A failed check by hand shows the error's own text, where it has one. */
  explainsFailedCheck: boolean;
  /** What a plain browser downloads unless a kind is named. */
  browserKind: DownloadKind;
  /** The page saves a file under the name in its address, or else under the default name of its kind. */
  keepsServerFileName: boolean;
  texts: { checkFailed: string; pageDownloadFailed: string; saved?: string };
}

export const NO_UPDATE_SERVER = 'Не удалось связаться с сервером обновлений';
export const DOWNLOAD_FAILED = 'Ошибка при загрузке обновления';

export const updatePolicies = {
  compact: {
    trigger: 'resume',
    pauseCountsFrom: 'finish',
    showsFailuresAs: 'toast',
    explainsFailedCheck: true,
    browserKind: 'apk',
    keepsServerFileName: false,
    texts: {
      checkFailed: 'Не удалось проверить обновление',
      pageDownloadFailed: 'Не удалось скачать обновление',
      saved: 'Файл обновления сохранён на устройство',
    },
  },
  wide: {
    trigger: 'focus',
    pauseCountsFrom: 'start',
    showsFailuresAs: 'notice',
    explainsFailedCheck: false,
    browserKind: 'setup',
    keepsServerFileName: true,
    texts: { checkFailed: NO_UPDATE_SERVER, pageDownloadFailed: DOWNLOAD_FAILED },
  },
} satisfies Record<Layout, UpdatePolicy>;
