import { openDevices } from '../../widgets/recorder/devices';

export interface OpenMicrophone {
  stream: MediaStream;
  /** The chosen one is unplugged: this is the default one. */
  isSubstitute: boolean;
}

/** Opens the chosen microphone, without the platform's noise suppression: ours follows. */
export async function openMicrophone(deviceId: string, signal: AbortSignal): Promise<OpenMicrophone> {
  const audio = { echoCancellation: true, autoGainControl: true, noiseSuppression: false };
  if (deviceId === 'default') return { stream: await openDevices({ audio }, signal), isSubstitute: false };
  try {
    const stream = await openDevices({ audio: { ...audio, deviceId: { exact: deviceId } } }, signal);
    return { stream, isSubstitute: false };
  } catch (error) {
    if (!isMissing(error)) throw error;
    return { stream: await openDevices({ audio }, signal), isSubstitute: true };
  }
}

export function explainMicrophoneFailure(error: unknown): string {
  // Also where the page came without encryption.
  if (!navigator.mediaDevices) return 'Браузер не поддерживает запись с микрофона.';
  if (isMissing(error)) return 'Микрофон не найден или отключён.';
  return hasName(error, ['NotAllowedError', 'PermissionDeniedError'])
    ? 'Доступ к микрофону запрещён. Разрешите микрофон в настройках.'
    : 'Не удалось запустить тест микрофона.';
}

function isMissing(error: unknown): boolean {
  return hasName(error, ['NotFoundError', 'OverconstrainedError']);
}

/** An OverconstrainedError is no Error everywhere. */
function hasName(error: unknown, names: string[]): boolean {
  return names.includes((error as { name?: string } | null)?.name ?? '');
}
