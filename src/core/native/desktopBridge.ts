export interface DesktopNotification {
  title: string;
  body: string;
  roomId: string;
  type: string;
  /** The page has sounded already. */
  silent: boolean;
}

/** What the desktop shell puts on the window as `qelDesktop`. Older shells lack some of it. */
export interface DesktopBridge {
  isDesktopShell: boolean;
  showNotification?(notification: DesktopNotification): Promise<{ ok?: boolean } | undefined>;
  onNotificationClicked?(listener: (clicked?: { roomId?: unknown; type?: unknown }) => void): void;
  flashFrame?(isOn: boolean): unknown;
  /** Returns the unsubscribe. */
  onWindowMinimized?(listener: () => void): () => void;
}

export function getDesktopBridge(): DesktopBridge | null {
  const { qelDesktop } = globalThis as { qelDesktop?: DesktopBridge };
  return qelDesktop?.isDesktopShell ? qelDesktop : null;
}

/** Makes the window ask for attention in the system's task bar, or stop asking. */
export async function triggerDesktopFlashFrame(isOn: boolean): Promise<void> {
  try {
    await getDesktopBridge()?.flashFrame?.(isOn);
  } catch {
    // The notification itself says enough.
  }
}
