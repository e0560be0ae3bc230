// Browsers on phones show notifications only through a service worker. This one does nothing else: it keeps no copy of
// the page, and no request passes through it.

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(open(event.notification.data));
});

/** The page that is there opens what the notification is about. Without one, a new page finds it in its address. */
async function open(subject) {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  // A picture may have a tab of its own. Only the messenger's page has no ending in its path.
  const page = windows.find(({ frameType, url }) => frameType === 'top-level' && !new URL(url).pathname.includes('.'));
  if (!page) return self.clients.openWindow(`/#${new URLSearchParams(subject)}`);
  page.postMessage(subject);
  return page.focus();
}
