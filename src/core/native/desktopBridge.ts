export interface DesktopNotification {
  title: string;
  body: string;
  roomId: string;
  type: string;
  /** The page has sounded already. */
  silent: boolean;
}

export interface DesktopVersion {
  version?: string;
  versionCode?: number;
  nativeVersionCode?: number;
  otaSupported?: boolean;
  isPortable?: boolean;
}

export interface DesktopDownload {
  url: string;
  fileName: string;
  expectedSha256: string;
  expectedSignature: string;
}

interface DesktopAnswer {
  ok?: boolean;
  cancelled?: boolean;
  error?: string;
}

/** What the desktop shell puts on the window as `qelDesktop`. Older shells lack some of it. */
export interface DesktopBridge {
  isDesktopShell: boolean;
  showNotification?(notification: DesktopNotification): Promise<{ ok?: boolean } | undefined>;
  onNotificationClicked?(listener: (clicked?: { roomId?: unknown; type?: unknown }) => void): void;
  flashFrame?(isOn: boolean): unknown;
  /** Returns the unsubscribe. */
  onWindowMinimized?(listener: () => void): () => void;

  getVersion?(): Promise<DesktopVersion>;
  /** The progress of a download, which may have outlived a reload. */
  getUpdateState?(): Promise<unknown>;
  /** Returns the unsubscribe. */
  onUpdateProgress?(listener: (progress: unknown) => void): () => void;
  downloadUpdate?(download: DesktopDownload): Promise<DesktopAnswer | undefined>;
  cancelUpdateDownload?(): Promise<unknown>;
  /** Runs the downloaded installer and restarts. */
  installUpdate?(): Promise<DesktopAnswer | undefined>;
  /** Reloads the interface from the server, bypassing caches. */
  reloadFresh?(): Promise<DesktopAnswer | undefined>;
  showUpdateInFolder?(): Promise<unknown>;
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
