import { openDevices } from '../../widgets/recorder/devices';

/** Opens the chosen microphone, without the platform's noise suppression: ours follows. */
export function openMicrophone(deviceId: string, signal: AbortSignal): Promise<MediaStream> {
  const device = deviceId === 'default' ? {} : { deviceId: { exact: deviceId } };
  return openDevices(
    { audio: { echoCancellation: true, autoGainControl: true, noiseSuppression: false, ...device } },
    signal,
  );
}

export function explainMicrophoneFailure(error: unknown): string {
  // Also where the page came without encryption.
  if (!navigator.mediaDevices) return 'Браузер не поддерживает запись с микрофона.';
  if (hasName(error, ['NotFoundError', 'OverconstrainedError'])) return 'Микрофон не найден или отключён.';
  return hasName(error, ['NotAllowedError', 'PermissionDeniedError'])
    ? 'Доступ к микрофону запрещён. Разрешите микрофон в настройках.'
    : 'Не удалось запустить тест микрофона.';
}

/** An OverconstrainedError is no Error everywhere. */
function hasName(error: unknown, names: string[]): boolean {
  return names.includes((error as { name?: string } | null)?.name ?? '');
}
