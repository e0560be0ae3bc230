/*
 * Compares two snapshots of the audio preferences and calls a manager's setter only for values
 * that differ, so an unrelated change leaves the running call alone.
 */
import type { AudioPreferences } from '../audioPreferences';
import type { CallManager } from './call';

/** Hands to the running call what was chosen anew. Devices are another matter: they may refuse. */
export function passChoices(manager: CallManager, now: AudioPreferences, before: AudioPreferences): void {
  if (now.quality !== before.quality) manager.setQualityPreset(now.quality);
  if (now.noiseSuppression !== before.noiseSuppression) manager.setNoiseSuppression(now.noiseSuppression);
  if (now.noiseSuppressionLevel !== before.noiseSuppressionLevel) {
    manager.setNoiseSuppressionLevel(now.noiseSuppressionLevel);
  }
  passVolumes(manager, now, before);
}

/**
 * Without `before`, as when a new manager is set up, each volume is compared with undefined and so
 * gets sent.
 */
export function passVolumes(manager: CallManager, now: AudioPreferences, before?: AudioPreferences): void {
  if (now.volume !== before?.volume) manager.setMasterVolume(now.volume);
  for (const [person, volume] of Object.entries(now.peerVolumes)) {
    // Going from {a: 50} to {a: 50, b: 80} sends only b.
    if (volume !== before?.peerVolumes[person]) manager.setPeerVolume(person, volume);
  }
}
