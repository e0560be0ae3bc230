import {
  DEFAULT_YADISK_FOLDER,
  DEFAULT_YADISK_MIN_SIZE_BYTES,
  YADISK_ROOT_MODES,
  type YaDiskRootMode,
} from '../../protocol/cloudDisk';
import type { Fields } from '../base/fields';
import { badRequest } from '../base/refusal';
import { ServiceSettings } from '../base/serviceSettings';

export type DiskRoot = Exclude<YaDiskRootMode, 'auto'>;

export interface Tokens {
  token: string;
  /** Empty for a pasted token, which can't be renewed. */
  refreshToken: string;
  renewAt: number;
}

/** What belongs to one sign-in and ends with it. */
interface Account extends Tokens {
  connected: boolean;
  accountLogin: string;
  /** What the mode "auto" has chosen. */
  autoRoot: DiskRoot | '';
  lastError: string;
}

export interface DiskSettings extends Account {
  enabled: boolean;
  minSizeBytes: number;
  folderName: string;
  rootMode: YaDiskRootMode;
  clientId: string;
  clientSecret: string;
}

export const NO_ACCOUNT: Account = {
  token: '',
  refreshToken: '',
  renewAt: 0,
  connected: false,
  accountLogin: '',
  autoRoot: '',
  lastError: '',
};

export const diskSettings = new ServiceSettings<DiskSettings>('cloudDisk', {
  ...NO_ACCOUNT,
  enabled: false,
  minSizeBytes: DEFAULT_YADISK_MIN_SIZE_BYTES,
  folderName: DEFAULT_YADISK_FOLDER,
  rootMode: 'auto',
  clientId: '',
  clientSecret: '',
});

export function folderPath({ rootMode, autoRoot, folderName }: DiskSettings): string {
  const root = rootMode === 'auto' ? autoRoot : rootMode;
  return root && `${root}:/${folderName}`;
}

/** A field that the request leaves out is undefined. */
export function readChanges(body: Fields): Partial<DiskSettings> {
  return {
    enabled: body.has('enabled') ? body.flag('enabled') : undefined,
    minSizeBytes: body.has('minSizeBytes') ? body.wholeNumber('minSizeBytes') : undefined,
    folderName: readFolderName(body),
    rootMode: readRootMode(body),
    clientId: readCredential(body, 'clientId'),
    clientSecret: readCredential(body, 'clientSecret'),
  };
}

/** Strict, since it may become part of a header. */
export function readCredential(body: Fields, name: string): string | undefined {
  const text = body.text(name, 1000).trim();
  if (/[^!-~]/.test(text)) throw badRequest('В токене или ключе есть лишние символы. Скопируйте его ещё раз.');
  return text || undefined;
}

function readFolderName(body: Fields): string | undefined {
  const name = body.text('folderName', 255, 'Слишком длинное имя папки').trim();
  if (name === '.' || /[/\\\p{Cc}\p{Cs}]|\.\./u.test(name)) {
    throw badRequest('Нужно имя одной папки, без «/», «\\» и «..»');
  }
  return name || undefined;
}

function readRootMode(body: Fields): YaDiskRootMode | undefined {
  const text = body.text('rootMode', 100);
  const mode = YADISK_ROOT_MODES.find((known) => known === text);
  if (text && !mode) throw badRequest('Неизвестный режим папки');
  return mode;
}
