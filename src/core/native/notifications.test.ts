/*
 * Runs the notification module against a stubbed Android shell whose `schedule` refuses the first
 * request. Three announcements for one room go in, one after the other, and the requests that
 * reach the shell are then compared by channel, icon and id.
 */
import { expect, it, vi } from 'vitest';

it('replaces a room’s earlier notification in the Android shell, and tries again without the icon', async () => {
  const schedule = vi.fn().mockRejectedValueOnce(new Error('no icon')).mockResolvedValue({});
  const checkPermissions = async () => ({ display: 'granted' });
  vi.stubGlobal('qelShell', { platform: 'android', plugins: { LocalNotifications: { schedule, checkPermissions } } });
  // The import has to follow the stub: `isNative` is worked out once, as shell.ts loads, and would
  // otherwise choose the browser's way.
  const { showPushNotification } = await import('./notifications');
  await showPushNotification({ title: 'Анна', body: 'Привет', roomId: 'комната' });
  await showPushNotification({ title: 'Анна', body: 'Ты тут?', roomId: 'комната' });
  await showPushNotification({ title: 'Анна', body: '', roomId: 'комната', type: 'call' });
  vi.unstubAllGlobals();

  const sent = schedule.mock.calls.map(([request]) => request.notifications[0]);
  // Three announcements make four requests: the first goes out with the icon, fails and is
  // repeated without it, while the second tries the icon anew.
  expect(sent.map(({ channelId, smallIcon }) => [channelId, smallIcon])).toEqual([
    ['qel_messages', 'ic_stat_qel'],
    ['qel_messages', undefined],
    ['qel_messages', 'ic_stat_qel'],
    ['qel_calls', 'ic_stat_qel'],
  ]);
  expect(sent[0]).toMatchObject({ autoCancel: true, extra: { roomId: 'комната', type: 'message' } });
  // The shell's own service gives the same number while the page sleeps.
  expect([sent[0].id, sent[2].id]).toEqual([90505, 90505]);
  // A call takes a random id instead of the room's, so it does not replace the unread message.
  expect(sent[3].id).not.toBe(sent[0].id);
});
