import { expect, it } from 'vitest';

const calls: unknown[] = [];
let listed = { routes: [] as { id: string; label: string }[], active: 'speaker' };
const list = (active: string, ...ids: string[]) => ({ active, routes: ids.map((id) => ({ id, label: id })) });

// The shell puts itself on the window before anything is loaded.
const record = async (call: unknown) => void calls.push(call);
const QelCall = { getAudioRoutes: async () => listed, startCall: record, endCall: () => record('end') };
Object.assign(globalThis, { qelShell: { platform: 'android', plugins: { QelCall } } });
/**
 * Static imports would run before the shell is on the global object, so these modules are loaded
 * only now.
 */
const { createShellCall } = await import('./shellCall');
const { getAudioDevices } = await import('../../devices/audioDevices');
const { chosenDevices } = await import('../../devices/chosenDevices');

// A chosen route wins if it is listed, otherwise the active one does. An active "wired" that isn't
// listed gives way to the speaker, and with no routes at all the choice stays.
it.each([
  ['bluetooth', list('earpiece', 'speaker', 'earpiece'), 'earpiece'],
  ['bluetooth', list('wired', 'speaker', 'earpiece'), 'speaker'],
  ['bluetooth', list('speaker', 'speaker', 'bluetooth'), 'bluetooth'],
  ['bluetooth', list('speaker'), 'bluetooth'],
])('%s with %o is heard from %s', async (chosen, routes, used) => {
  listed = routes;
  expect(await createShellCall().start(chosen)).toBe(used);
  // Taking the entry out also leaves calls empty for the test that compares the whole list.
  expect(calls.pop()).toEqual({ route: used });
});

it('headphones that went away during a call are not chosen any more', async () => {
  chosenDevices.set({ outputId: 'bluetooth' });
  listed = list('earpiece', 'speaker', 'earpiece');
  expect((await getAudioDevices('call')).outputs).toEqual(listed.routes);
  expect(chosenDevices.getState().outputId).toBe('earpiece');
});

it('the end of one call does not overtake the beginning of the next', async () => {
  const shell = createShellCall();
  void shell.start('speaker');
  shell.end();
  await shell.start('earpiece');
  expect(calls).toEqual([{ route: 'speaker' }, 'end', { route: 'earpiece' }]);
});

it('a start that fails leaves the next call alone', async () => {
  const shell = createShellCall();
  // Without routes the start throws inside its turn. The turn must still be given back, or the
  // next start would wait forever.
  listed = {} as typeof listed;
  await expect(shell.start('speaker')).rejects.toThrow();
  listed = list('speaker', 'speaker');
  expect(await shell.start('speaker')).toBe('speaker');
});
