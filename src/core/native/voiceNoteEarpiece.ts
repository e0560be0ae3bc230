/*
 * Lets the shell watch whether the phone is held to the ear and play a voice note through the
 * earpiece. Requests resolve to a neutral answer when the plugin is missing or fails, so callers
 * test `active` or `started` instead of catching errors. What happens later, such as progress, the
 * end or an error, comes through the subscriptions, each of which returns the function that ends
 * it.
 */
import { callShell, getDynamicCallPlugin, onPluginEvent, queryShell } from './shell';

export interface EarpiecePlayback {
  id: string;
  base64: string;
  mimeType: string;
  positionMs: number;
  playbackRate: number;
}

export interface VoiceNoteProximity {
  id: string;
  near: boolean;
  positionMs?: number;
  pausedByLifecycle?: boolean;
  interrupted?: boolean;
}

interface VoiceNoteEarpiece {
  startVoiceNoteProximity(note: { id: string }): Promise<{ active: boolean }>;
  stopVoiceNoteProximity(note: { id?: string }): Promise<void>;
  playVoiceNoteEarpiece(playback: EarpiecePlayback): Promise<{ started: boolean }>;
  stopVoiceNoteEarpiece(): Promise<{ positionMs: number }>;
}

const plugin = () => getDynamicCallPlugin<VoiceNoteEarpiece>();

export function isVoiceNoteProximitySupported(): boolean {
  // Looks at this one method only; an older shell may still lack the others.
  return Boolean(plugin()?.startVoiceNoteProximity);
}

export function nativeStartVoiceNoteProximity(id: string): Promise<{ active: boolean }> {
  return queryShell(() => plugin()?.startVoiceNoteProximity?.({ id }), { active: false });
}

export function nativeStopVoiceNoteProximity(id?: string): Promise<void> {
  // Without an id, or with an empty one, the request is an empty object and has no `id` field.
  return callShell(() => plugin()?.stopVoiceNoteProximity?.(id ? { id } : {}));
}

export function nativePlayVoiceNoteEarpiece(playback: EarpiecePlayback): Promise<{ started: boolean }> {
  return queryShell(() => plugin()?.playVoiceNoteEarpiece?.(playback), { started: false });
}

export function nativeStopVoiceNoteEarpiece(): Promise<{ positionMs: number }> {
  // Zero is also the answer when nothing could be stopped, so it cannot be told from a note
  // stopped at its very start.
  return queryShell(() => plugin()?.stopVoiceNoteEarpiece?.(), { positionMs: 0 });
}

export function onNativeVoiceNoteProximity(listener: (change: VoiceNoteProximity) => void): () => void {
  // The plugin is looked up once, on subscribing: one that appears later is not heard.
  return onPluginEvent(plugin(), 'voiceNoteProximityChanged', listener);
}

export function onNativeVoiceNoteEarpieceProgress(
  listener: (progress: { id: string; positionMs: number; durationMs: number }) => void,
): () => void {
  return onPluginEvent(plugin(), 'voiceNoteEarpieceProgress', listener);
}

export function onNativeVoiceNoteEarpieceEnded(listener: (note: { id: string }) => void): () => void {
  return onPluginEvent(plugin(), 'voiceNoteEarpieceEnded', listener);
}

export function onNativeVoiceNoteEarpieceError(listener: (note: { id: string }) => void): () => void {
  return onPluginEvent(plugin(), 'voiceNoteEarpieceError', listener);
}
