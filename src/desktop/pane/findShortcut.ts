type Keystroke = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey'>;

/** Ctrl+F or Cmd+F. A keyboard layout without Latin letters has it where the F is printed. */
export function isFindShortcut({ key, code, ctrlKey, metaKey, altKey }: Keystroke): boolean {
  // Windows reports AltGr as Ctrl with Alt, and AltGr+F types a bracket in some layouts.
  if (!(ctrlKey || metaKey) || altKey) return false;
  return /^[a-z]$/i.test(key) ? key.toLowerCase() === 'f' : code === 'KeyF';
}
