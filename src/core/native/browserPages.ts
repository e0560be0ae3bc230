const own = Math.random().toString(36).slice(2);
const lockOf = (page: string) => `qel_page_${page}`;

// Held as long as the page lives, however it ends.
void navigator.locks?.request(lockOf(own), () => new Promise(() => {}));

/** This page among all that the browser has open. */
export const browserPages = {
  own,
  gone: async (name: string): Promise<void> => {
    await navigator.locks?.request(lockOf(name), () => undefined);
  },
};
