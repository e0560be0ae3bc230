const own = Math.random().toString(36).slice(2);
const lockOf = (page: string) => `qel_page_${page}`;

// Held as long as the page lives, however it ends. Where storage is blocked, locks are too: then no page leaves anything.
navigator.locks?.request(lockOf(own), () => new Promise(() => {})).catch(() => undefined);

/** This page among all that the browser has open. */
export const browserPages = {
  own,
  gone: async (name: string): Promise<void> => {
    await navigator.locks?.request(lockOf(name), () => undefined);
  },
};
