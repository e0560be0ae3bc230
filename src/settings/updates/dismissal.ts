/** In the tab's own storage: the version whose prompt was put off last. */
export const UPDATE_PROMPT_DISMISS_STORAGE_KEY = 'qel_update_prompt_dismissed_v';

export function isUpdatePromptDismissed(version: string): boolean {
  try {
    return sessionStorage.getItem(UPDATE_PROMPT_DISMISS_STORAGE_KEY) === version;
  } catch {
    return false;
  }
}

export function markUpdatePromptDismissed(version: string): void {
  try {
    sessionStorage.setItem(UPDATE_PROMPT_DISMISS_STORAGE_KEY, version);
  } catch {
    // The updater remembers it too, until the page is reloaded.
  }
}
