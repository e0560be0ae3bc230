const APP_ICON = '/qel-icon.png';
/** Far more than any avatar that our editor makes. */
const MAX_ICON_PIXELS = 2048 * 2048;
/** A notification is worth more than its picture. */
const ICON_WAIT_MS = 1000;

/**
 * The avatar if it is safe to show, else the app's own icon. The browser decodes a notification's icon whole, and a few
 * kilobytes of PNG can unpack to a gigabyte; a picture that is only measured and never painted is not decoded.
 */
export async function chooseNotificationIcon(avatarUrl: string | undefined): Promise<string> {
  if (!avatarUrl) return APP_ICON;
  return new Promise((resolve) => {
    const picture = new Image();
    picture.onload = () =>
      resolve(picture.naturalWidth * picture.naturalHeight > MAX_ICON_PIXELS ? APP_ICON : avatarUrl);
    picture.onerror = () => resolve(APP_ICON);
    picture.src = avatarUrl;
    setTimeout(() => resolve(APP_ICON), ICON_WAIT_MS);
  });
}
