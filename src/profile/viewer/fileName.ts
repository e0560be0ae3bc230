/** The name under which a picture is shown and saved. */
export function fileNameOf(url: string): string {
  return url.split('?', 1)[0]?.split('/').at(-1) || 'qel-photo';
}
