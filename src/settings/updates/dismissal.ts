import { plainText, storedValue } from '../../core/tools/storedValue';

/** The version whose prompt was put off last. The tab remembers it, also past a reload. */
const dismissedVersion = storedValue({
  // Where the browser forbids this storage, even its name throws.
  storage: {
    getItem: (name) => sessionStorage.getItem(name),
    setItem: (name, text) => sessionStorage.setItem(name, text),
    removeItem: (name) => sessionStorage.removeItem(name),
  },
  key: 'qel_update_prompt_dismissed_v',
  form: plainText,
  otherwise: '',
});

export function isUpdatePromptDismissed(version: string): boolean {
  return dismissedVersion.load() === version;
}

export function markUpdatePromptDismissed(version: string): void {
  dismissedVersion.save(version);
}
