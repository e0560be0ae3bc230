import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createAbortError, Failure } from '../core/failure';
import type { Environment } from '../core/session/environment';
import type { AuthRequest } from '../core/session/session';
import { standInSession } from '../widgets/testing/standInSession';
import { compactRules, createSignInForm, type SignInRules, wideRules } from './signInForm';

/**
 * One call of `auth`, with both ends of the promise that the form awaits. A test that calls
 * neither leaves the attempt running.
 */
interface Attempt {
  request: AuthRequest;
  succeed: () => void;
  fail: (error: unknown) => void;
}

/** A form whose sign-ins wait until the test settles them, and a clock that it moves. */
function openForm(rules: SignInRules, checkServer = async (_text: string) => undefined as undefined) {
  const attempts: Attempt[] = [];
  // Does nothing until the form starts a wait, and again after that wait is stopped.
  let ringPatience = () => undefined as undefined;
  let address = 'https://home.example';
  const server = { getServerUrl: () => address };
  // The check comes before the assignment, so a rejected address leaves the old one in effect. An
  // empty text brings back the default.
  const changeServer = vi.fn(async (text: string) => {
    await checkServer(text);
    address = text || 'https://home.example';
    return 'signedOut' as const;
  });
  const clock = {
    now: () => 0,
    after(ms: number, run: () => undefined) {
      // Holds the form to the `patienceMs` of `compactRules`; the wide rules never start a wait.
      expect(ms).toBe(16_000);
      ringPatience = run;
      // Clears the one shared callback, so the form must stop its old wait before it starts the
      // next. The other way round, the new callback would be erased.
      return () => {
        ringPatience = () => undefined;
      };
    },
  };
  const session = standInSession(
    {},
    {
      environment: { server, clock } as unknown as Environment,
      changeServer,
      clearAuthNotice: () => undefined,
      auth: (request) =>
        new Promise((succeed, fail) => {
          attempts.push({ request, succeed, fail });
        }),
    },
  );
  const form = createSignInForm(session, rules);
  // `form.submit()` is not awaited, since it ends only when the attempt is settled. With the
  // compact rules the address is saved before `auth` is called, so the request may appear later
  // than `busy`.
  const submit = async () => {
    void form.submit();
    await expect.poll(() => form.store.getState().busy).toBe(true);
    return vi.waitUntil(() => attempts.at(-1), { timeout: 15_000 });
  };
  // `losePatience` looks up `ringPatience` when called; handing over the variable itself would
  // keep the first, empty function.
  return { form, submit, server, changeServer, losePatience: () => ringPatience(), state: () => form.store.getState() };
}

// `void` matters: the chain gives back the spy, and Vitest would run a function returned from
// `beforeEach` as a cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockReset().mockReturnValue());

describe('a sign-in attempt', () => {
  it('asks for what is missing instead of starting', async () => {
    const { form, state } = openForm(compactRules);
    // Only the name is missing here: it is trimmed to nothing, while a password of one space
    // counts as given.
    form.edit({ username: '  ', password: ' ' });
    await form.submit();
    expect(state()).toMatchObject({ busy: false, error: 'Введите @username и пароль' });
  });

  it('tells the steps in words that a person needs', async () => {
    const { form, submit, state } = openForm(compactRules);
    form.edit({ username: '@anna', password: ' p ' });
    const { request } = await submit();
    expect(request.password).toBe(' p ');
    request.onStatus?.('Вход в аккаунт…');
    expect(state().status).toBe('Вход в аккаунт…');
    // Words about keys or encryption match the form's filter, so the status becomes empty and the
    // screen uses its own word.
    request.onStatus?.('Создание E2EE ключей…');
    expect(state().status).toBe('');
  });

  it('that takes too long gives the button back, and may still fail with its own words', async () => {
    const { form, submit, state, losePatience } = openForm(compactRules);
    form.edit({ username: 'anna', password: 'p' });
    const slow = await submit();
    losePatience();
    expect(state()).toMatchObject({ busy: false, error: expect.stringContaining('Превышено время ожидания') });
    slow.fail(new Failure('Нет связи с сервером.'));
    await expect.poll(() => state().error).toBe('Нет связи с сервером.');
  });

  // The form knows the network error by its exact message. `wideRules` has no sentence for it, so
  // the third row falls back to `unknownFailure`.
  it.each([
    [compactRules, 'Failed to fetch', 'Нет соединения с сервером. Проверьте интернет или адрес сервера.'],
    [compactRules, 'x is not a function', 'Ошибка авторизации'],
    [wideRules, 'Failed to fetch', 'Ошибка соединения с сервером'],
  ])('never shows a raw error of the platform (%#)', async (rules, raw, text) => {
    const { form, submit, state } = openForm(rules);
    form.edit({ username: 'anna', password: 'p' });
    (await submit()).fail(new TypeError(raw));
    await expect.poll(() => state().error).toBe(text);
  });

  it('writes nothing any more once a newer one has started', async () => {
    const { form, submit, state, losePatience } = openForm(compactRules);
    form.edit({ username: 'anna', password: 'old' });
    const old = await submit();
    // Frees the button without cancelling the old attempt, which is how two can run at once.
    losePatience();
    form.edit({ password: 'new' });
    await submit();
    old.request.onStatus?.('Подготовка профиля…');
    old.fail(new Failure('Неверный логин или пароль'));
    // Lets the old attempt's failure handling run first; without this turn the check would pass
    // before it had a chance to write.
    await Promise.resolve();
    expect(state()).toMatchObject({ busy: true, status: '', error: null });
  });
});

it('an attempt that was taken back ends without a word', async () => {
  const { form, submit, state } = openForm(wideRules);
  form.edit({ username: 'anna', password: 'p' });
  (await submit()).fail(createAbortError());
  await expect.poll(() => state().busy).toBe(false);
  expect([state().error, vi.mocked(console.error).mock.calls]).toEqual([null, []]);
});

it('choosing the other form takes the running attempt back', async () => {
  const { form, submit } = openForm(wideRules);
  form.edit({ username: 'anna', password: 'p' });
  const { request } = await submit();
  expect(request.signal?.aborted).toBe(false);
  // Aborts the signal of the running attempt and puts a new controller in its place, so the next
  // attempt starts with a signal that is not aborted.
  form.setMode('register');
  expect(request.signal?.aborted).toBe(true);
  expect((await submit()).request.signal?.aborted).toBe(false);
});

describe('the server address', () => {
  it('that is typed counts for the next compact sign-in, and is asked for once', async () => {
    const { form, submit, changeServer } = openForm(compactRules);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'https://other.example ' });
    // This save is still running when `submit` asks for the same trimmed address, so both share
    // one promise and `changeServer` is called once.
    void form.saveServer(); // leaving the field
    await submit();
    expect(changeServer.mock.calls).toEqual([['https://other.example']]);
  });

  it('that does not answer stops the sign-in', async () => {
    const refuse = () => Promise.reject(new Failure('Нужен полный адрес сервера'));
    const { form, state } = openForm(compactRules, refuse);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'other' });
    // Can be awaited directly, because the refused address ends the attempt before `auth` is
    // reached.
    await form.submit();
    expect(state()).toMatchObject({ busy: false, error: 'Нужен полный адрес сервера' });
  });

  it('stays what it was on the wide screen until its button is pressed', async () => {
    const { form, submit, server, changeServer, state } = openForm(wideRules);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'https://other.example' });
    await submit();
    expect(changeServer).not.toHaveBeenCalled();

    await form.saveServer();
    expect(server.getServerUrl()).toBe('https://other.example');
    // Sends an empty address, and the field then shows the default that came into effect.
    await form.resetServer();
    expect(changeServer).toHaveBeenLastCalledWith('');
    expect(state().serverAddress).toBe('https://home.example');
  });
});
