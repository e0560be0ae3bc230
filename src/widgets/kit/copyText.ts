/** Copies a text and answers whether it reached the clipboard. An empty text leaves the clipboard alone. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  return text ? copyText(text) : false;
}

/** The same, but an empty text is a text too. */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (navigator.clipboard) {
      await navigator.clipboard.writeText(text);
      return true;
    }
  } catch {
    // Not allowed, or not a secure page: the old way may still work.
  }
  return copyFromPage(text);
}

function copyFromPage(text: string): boolean {
  if (!document.body) return false;
  const carrier = document.createElement('textarea');
  const focused = document.activeElement;
  try {
    carrier.value = text;
    carrier.readOnly = true;
    carrier.style.cssText =
      'position:fixed;top:0;left:0;width:1px;height:1px;padding:0;border:0;opacity:0;pointer-events:none';
    document.body.append(carrier);
    carrier.focus({ preventScroll: true });
    carrier.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    carrier.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
