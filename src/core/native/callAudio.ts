/*
 * Passes the start, the end and the audio route of a call to the shell's call plugin. Where the
 * plugin or one of its methods is missing, the optional calls give `undefined` instead of
 * throwing.
 */
import { callShell, getCallPlugin, isNative, onPluginEvent, queryShell } from './shell';

export interface AudioRoute {
  id: string;
  label: string;
}

export interface AudioRoutes {
  routes: AudioRoute[];
  active: string;
}

interface CallAudio {
  startCall(options: { route?: string }): Promise<void>;
  getAudioRoutes(): Promise<AudioRoutes>;
  setAudioRoute(choice: { route: string }): Promise<void>;
  endCall(): Promise<void>;
}

/** What every phone has, for shells that can't tell. */
const usualRoutes: AudioRoutes = {
  routes: [
    { id: 'speaker', label: 'Динамик (громкая связь)' },
    { id: 'earpiece', label: 'Разговорный динамик (ухо)' },
  ],
  active: 'speaker',
};

/**
 * An empty route counts as none: the plugin then gets `{}` without the key.
 */
export function nativeCallStart(route?: string): Promise<void> {
  return callShell(() => getCallPlugin<CallAudio>()?.startCall?.(route ? { route } : {}));
}

export function nativeCallEnd(): Promise<void> {
  return callShell(() => getCallPlugin<CallAudio>()?.endCall?.());
}

/**
 * Outside the shell the list is empty, and `active` names no route in it. Inside, `usualRoutes` is
 * the answer to fall back on.
 */
export async function nativeGetAudioRoutes(): Promise<AudioRoutes> {
  if (!isNative) return { routes: [], active: 'default' };
  return queryShell(() => getCallPlugin<CallAudio>()?.getAudioRoutes?.(), usualRoutes);
}

export function nativeSetAudioRoute(route: string): Promise<void> {
  return callShell(() => getCallPlugin<CallAudio>()?.setAudioRoute?.({ route }));
}

/** The shell's own call notification has a button that hangs up. */
export function onNativeCallHangup(listener: () => void): () => void {
  // The plugin is looked up once, when the listener is added; the calls above look it up each
  // time.
  return onPluginEvent(getCallPlugin(), 'callHangupRequested', listener);
}
