const EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'mp4', 'webm'];

/** How a picture of a profile ends on the device. */
export function extensionOf(url: string): string {
  const ending = url.split('?', 1)[0]?.split('.').at(-1)?.toLowerCase() ?? '';
  return EXTENSIONS.includes(ending) ? ending : 'png';
}
