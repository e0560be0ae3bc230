/** Two whole characters: a name may begin with an emoji, which is longer than one unit of a text. */
export function getInitials(name: string | null | undefined): string {
  if (!name) return '?';
  return [...name.trim()].slice(0, 2).join('').toUpperCase();
}
