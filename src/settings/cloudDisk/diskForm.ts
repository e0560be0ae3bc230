import { DEFAULT_YADISK_FOLDER, DEFAULT_YADISK_MIN_SIZE_BYTES, type YaDiskConfig } from '../../../protocol/cloudDisk';
import { fmtSize, KIB, MIB } from './sizes';

export type DiskForm = Required<YaDiskConfig>;

export const NO_TYPED_CLIENT = { clientId: '', clientSecret: '' };
export const NO_TYPED_CREDENTIALS = { oauthToken: '', ...NO_TYPED_CLIENT };

export const STARTING_FORM: DiskForm = {
  enabled: false,
  minSizeBytes: DEFAULT_YADISK_MIN_SIZE_BYTES,
  folderName: DEFAULT_YADISK_FOLDER,
  rootMode: 'auto',
  ...NO_TYPED_CREDENTIALS,
};

const THRESHOLD_OPTIONS = [
  { value: 0, label: 'Все обычные файлы (от 0 Б)' },
  { value: 512 * KIB, label: 'От 512 КБ' },
  { value: MIB, label: 'От 1 МБ (рекомендуется)' },
  { value: 5 * MIB, label: 'От 5 МБ' },
  { value: 10 * MIB, label: 'От 10 МБ' },
  { value: 25 * MIB, label: 'От 25 МБ' },
];

/** The server takes any size. Without an entry of its own, an unusual one would be shown as the first of the list. */
export function thresholdOptions(current: number): { value: number; label: string }[] {
  if (THRESHOLD_OPTIONS.some(({ value }) => value === current)) return THRESHOLD_OPTIONS;
  return [...THRESHOLD_OPTIONS, { value: current, label: `От ${fmtSize(current)}` }];
}

/** A credential that isn't typed is left out, so that the server keeps the stored one. */
export function configToSave(form: DiskForm): YaDiskConfig {
  return {
    ...form,
    folderName: form.folderName.trim() || DEFAULT_YADISK_FOLDER,
    oauthToken: form.oauthToken.trim() || undefined,
    clientId: form.clientId.trim() || undefined,
    clientSecret: form.clientSecret.trim() || undefined,
  };
}

/** What must be saved before a sign-in; null when the application's keys are not typed. */
export function configForSignIn(form: DiskForm): YaDiskConfig | null {
  const { clientId, clientSecret, folderName, rootMode, minSizeBytes } = configToSave(form);
  return clientId || clientSecret ? { clientId, clientSecret, folderName, rootMode, minSizeBytes } : null;
}
