/*
 * Passes the page's session and state to the shell's call plugin and asks it about its background
 * service. Orders go through `callShell` and questions through `queryShell`, so a failing plugin
 * never makes these functions reject: an order ends quietly, a question is answered with null.
 * That is why notifications.ts can clear a room's notifications without waiting for the result or
 * catching an error.
 */
import { callShell, getCallPlugin, queryShell } from './shell';

/** What the shell's background service needs to announce messages while the page sleeps. */
export interface PushSession {
  userId: string;
  serverUrl: string;
  token: string;
}

export interface PushStatus {
  hasNotificationPermission: boolean;
  notificationsEnabled: boolean;
  isIgnoringBatteryOptimizations: boolean;
  isServiceRunning: boolean;
  isSocketConnected: boolean;
}

interface PushService {
  saveUserSession(session: PushSession): Promise<void>;
  clearUserSession(): Promise<void>;
  setAppState(state: { inForeground: boolean; activeRoomId: string | null }): Promise<void>;
  clearRoomNotifications(room: { roomId: string }): Promise<void>;
  getPushStatus(): Promise<PushStatus>;
  ensurePushService(): Promise<PushStatus>;
  openBatteryOptimizationSettings(): Promise<void>;
  openNotificationSettings(): Promise<void>;
}

/**
 * Looked up at each call, and only among the shell's own plugins: a substitute on the window is
 * not used here, unlike in voiceNoteEarpiece.ts.
 */
const plugin = () => getCallPlugin<PushService>();

export function nativeSaveSession(session: PushSession): Promise<void> {
  return callShell(() => plugin()?.saveUserSession?.(session));
}

export function nativeClearSession(): Promise<void> {
  return callShell(() => plugin()?.clearUserSession?.());
}

export function nativeSetAppState(inForeground: boolean, activeRoomId: string | null): Promise<void> {
  return callShell(() => plugin()?.setAppState?.({ inForeground, activeRoomId }));
}

export async function nativeClearRoomNotifications(roomId: string | null): Promise<void> {
  // Null and an empty id end here, so the shell is not asked to clear a room without an id.
  if (roomId) await callShell(() => plugin()?.clearRoomNotifications?.({ roomId }));
}

export function nativeGetPushStatus(): Promise<PushStatus | null> {
  // Null covers a missing shell, a missing method and a failed call alike. It says nothing about
  // the service, unlike a status whose flags are false.
  return queryShell<PushStatus | null>(() => plugin()?.getPushStatus?.(), null);
}

/** Starts the service, or starts it again when the system has stopped it. */
export function nativeEnsurePushService(): Promise<PushStatus | null> {
  return queryShell<PushStatus | null>(() => plugin()?.ensurePushService?.(), null);
}

export function nativeOpenBatteryOptimizationSettings(): Promise<void> {
  return callShell(() => plugin()?.openBatteryOptimizationSettings?.());
}

export function nativeOpenNotificationSettings(): Promise<void> {
  return callShell(() => plugin()?.openNotificationSettings?.());
}
