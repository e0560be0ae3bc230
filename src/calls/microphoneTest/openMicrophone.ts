import { exactDevice, openDevices } from '../../devices/openDevices';

/** Opens the chosen microphone, without the platform's noise suppression: ours follows. */
export function openMicrophone(deviceId: string, signal: AbortSignal): Promise<MediaStream> {
  return openDevices(
    { audio: { echoCancellation: true, autoGainControl: true, noiseSuppression: false, ...exactDevice(deviceId) } },
    signal,
  );
}

/** Where a microphone test is shown. */
export type TestPlace = 'settings' | 'wideCall';

const FAILED = 'Не удалось запустить тест микрофона.';
const TEXTS = {
  settings: { unsupported: 'Браузер не поддерживает запись с микрофона.', missing: 'Микрофон не найден или отключён.' },
  wideCall: { unsupported: 'Браузер не поддерживает доступ к микрофону.', missing: FAILED },
} satisfies Record<TestPlace, unknown>;

export function explainMicrophoneFailure(error: unknown, place: TestPlace): string {
  // Also where the page came without encryption.
  if (!navigator.mediaDevices) return TEXTS[place].unsupported;
  if (hasName(error, ['NotFoundError', 'OverconstrainedError'])) return TEXTS[place].missing;
  return hasName(error, ['NotAllowedError', 'PermissionDeniedError'])
    ? 'Доступ к микрофону запрещён. Разрешите микрофон в настройках.'
    : FAILED;
}

/** An OverconstrainedError is no Error everywhere. */
function hasName(error: unknown, names: string[]): boolean {
  return names.includes((error as { name?: string } | null)?.name ?? '');
}
