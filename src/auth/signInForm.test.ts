import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Failure } from '../core/failure';
import type { AuthRequest } from '../core/session/session';
import type { Surroundings } from '../core/session/surroundings';
import { standInSession } from '../widgets/gallery/standInSession';
import { compactRules, createSignInForm, type SignInRules, wideRules } from './signInForm';

interface Attempt {
  request: AuthRequest;
  succeed: () => void;
  fail: (error: unknown) => void;
}

/** A form whose sign-ins wait until the test settles them, and a clock that it moves. */
function openForm(rules: SignInRules, changeServerUrl = async (_text: string) => undefined as undefined) {
  const attempts: Attempt[] = [];
  let ringPatience = () => undefined as undefined;
  let address = 'https://home.example';
  const server = {
    getServerUrl: () => address,
    changeServerUrl: vi.fn(async (text: string) => {
      await changeServerUrl(text);
      address = text || 'https://home.example';
    }),
  };
  const clock = {
    now: () => 0,
    after(ms: number, run: () => undefined) {
      expect(ms).toBe(16_000);
      ringPatience = run;
      return () => {
        ringPatience = () => undefined;
      };
    },
  };
  const session = standInSession(
    {},
    {
      surroundings: { server, clock } as unknown as Surroundings,
      clearAuthNotice: () => undefined,
      auth: (request) =>
        new Promise((succeed, fail) => {
          attempts.push({ request, succeed, fail });
        }),
    },
  );
  const form = createSignInForm(session, rules);
  const submit = async () => {
    void form.submit();
    await vi.waitFor(() => expect(form.store.getState().busy).toBe(true));
    return vi.waitUntil(() => attempts.at(-1));
  };
  return { form, submit, server, losePatience: () => ringPatience(), state: () => form.store.getState() };
}

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());

describe('a sign-in attempt', () => {
  it('asks for what is missing instead of starting', async () => {
    const { form, state } = openForm(compactRules);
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
    await vi.waitFor(() => expect(state().error).toBe('Нет связи с сервером.'));
  });

  it('writes nothing any more once a newer one has started', async () => {
    const { form, submit, state, losePatience } = openForm(compactRules);
    form.edit({ username: 'anna', password: 'old' });
    const old = await submit();
    losePatience();
    form.edit({ password: 'new' });
    await submit();
    old.request.onStatus?.('Подготовка профиля…');
    old.fail(new Failure('Неверный логин или пароль'));
    await Promise.resolve();
    expect(state()).toMatchObject({ busy: true, status: '', error: null });
  });
});

describe('the server address', () => {
  it('that is typed counts for the next compact sign-in, and is asked for once', async () => {
    const { form, submit, server } = openForm(compactRules);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'https://other.example ' });
    void form.saveServer(); // leaving the field
    await submit();
    expect(server.changeServerUrl.mock.calls).toEqual([['https://other.example']]);
  });

  it('that does not answer stops the sign-in', async () => {
    const refuse = () => Promise.reject(new Failure('Нужен полный адрес сервера'));
    const { form, state } = openForm(compactRules, refuse);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'other' });
    await form.submit();
    expect(state()).toMatchObject({ busy: false, error: 'Нужен полный адрес сервера' });
  });

  it('stays what it was on the wide screen until its button is pressed', async () => {
    const { form, submit, server, state } = openForm(wideRules);
    form.edit({ username: 'anna', password: 'p', serverAddress: 'https://other.example' });
    await submit();
    expect(server.changeServerUrl).not.toHaveBeenCalled();

    await form.saveServer();
    expect(server.getServerUrl()).toBe('https://other.example');
    await form.resetServer();
    expect(server.changeServerUrl).toHaveBeenLastCalledWith('');
    expect(state().serverAddress).toBe('https://home.example');
  });
});
