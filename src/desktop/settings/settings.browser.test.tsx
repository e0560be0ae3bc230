import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, User } from '../../../protocol/records';
import { ServerRefusal, Unreachable } from '../../core/failure';
import { isDesktopNotifEnabled } from '../../core/native/notifications';
import type { ServerAccess } from '../../core/server/serverAccess';
import { wide } from '../../core/session/layoutPolicy';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { type ConfirmRequest, type Frame, FrameProvider } from '../frame';
import { SettingsButtons } from './SettingsButtons';

const anna = { id: '1', username: 'anna', displayName: 'Анна', isDev: true } as OwnUser;
const boris = { id: '2', username: 'boris', displayName: 'Борис' } as User;
const vera = { id: '3', username: 'vera', displayName: 'Вера' } as User;
const accounts = { users: [anna, boris, vera] };

const button = (name: string) => page.getByRole('button', { name, exact: true });
const tab = (name: string) => page.getByRole('tab', { name });
const expectNotice = (text: string, tone: string) => expect.poll(noticeStore.getState).toEqual({ text, tone });

/** What the server answers to the request for all accounts, and to changes of one. */
interface AccountAnswers {
  list?: () => Promise<object>;
  change?: () => Promise<object>;
}

async function show({ list = async () => accounts, change = async () => ({}) }: AccountAnswers = {}) {
  const apiFetch = (_path: string, body?: object, method?: string) => (body || method ? change() : list());
  const environment = standInEnvironment({ apiFetch: apiFetch as ServerAccess['apiFetch'] });
  const session = standInSession({ user: anna }, { environment, getPolicy: () => wide });
  const frame = { confirm: (request: ConfirmRequest) => void request.onConfirm() } as Frame;
  await render(
    <SessionProvider session={session}>
      <FrameProvider frame={frame}>
        <SettingsButtons />
      </FrameProvider>
    </SessionProvider>,
  );
  return session.store;
}

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.removeItem('qel_desktop_notif');
  clearNotice();
});

test('the developer tab gives way when the role is lost', async () => {
  const store = await show();
  await button('Оформление и темы').click();
  await tab('Разработчик').click();
  await expect.element(page.getByText('Режим Разработчика активен')).toBeVisible();

  store.setState({ user: { ...anna, isDev: false } });
  await expect.element(tab('Внешний вид')).toHaveAttribute('aria-selected', 'true');
  await expect.element(tab('Разработчик')).not.toBeInTheDocument();
  await expect.element(button('Панель Разработчика')).not.toBeInTheDocument();
});

test('notifications are switched on only with the permission, and tested only when on', async () => {
  const Notification = Object.assign(vi.fn(), { permission: 'denied' });
  vi.stubGlobal('Notification', Notification);
  const toggle = page.getByRole('switch', { name: 'Уведомления на рабочем столе' });
  await show();
  await button('Оформление и темы').click();
  await tab('Уведомления').click();

  await button('Тестовое уведомление').click();
  await expectNotice('Разрешение на системные уведомления заблокировано в браузере', 'error');
  await toggle.click();
  await expectNotice('Уведомления отключены', 'info');
  await button('Тестовое уведомление').click();
  await expectNotice('Сначала включите системные уведомления', 'info');
  await toggle.click();
  await expectNotice('Разрешение на системные уведомления заблокировано в браузере', 'error');
  await expect.element(toggle).not.toBeChecked();
  expect(isDesktopNotifEnabled()).toBe(false);

  Notification.permission = 'granted';
  await toggle.click();
  await expectNotice('Уведомления на рабочем столе включены', 'success');
  expect(isDesktopNotifEnabled()).toBe(true);
  await button('Тестовое уведомление').click();
  await expect
    .poll(() => Notification.mock.calls)
    .toMatchObject([['QEL Private Messenger', { body: 'Тестовое уведомление работает корректно!' }]]);
});

test('the filter outlives the panel, and a failed refresh or deletion keeps the list', async () => {
  const list = vi.fn().mockResolvedValueOnce(accounts).mockRejectedValue(new Unreachable());
  await show({ list, change: () => Promise.reject(new Unreachable()) });
  await button('Панель Разработчика').click();
  await expect.element(page.getByText('Зарегистрированные аккаунты (3):')).toBeVisible();
  await expect.element(button('Удалить аккаунт @anna')).not.toBeInTheDocument();
  await page.getByPlaceholder('Поиск друга...').fill('БОР');
  await userEvent.keyboard('{Escape}');

  await button('Панель Разработчика').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Ошибка загрузки пользователей');
  await button('Удалить аккаунт @boris').click();
  await expectNotice('Ошибка соединения с сервером', 'error');
  await expect.element(page.getByText('Зарегистрированные аккаунты (1 из 3):')).toBeVisible();
});

async function startPasswordReset() {
  const save = { resolve: (_answer: object) => {}, reject: (_error: Error) => {} };
  const change = vi.fn(() => new Promise<object>((resolve, reject) => void Object.assign(save, { resolve, reject })));
  await show({ change });
  await button('Панель Разработчика').click();
  await button('Сменить пароль @boris').click();
  await page.getByPlaceholder(/^Новый пароль/).fill('новая гавань');
  await page.getByPlaceholder('Повторите новый пароль').fill('новая гавань');
  await button('Сменить пароль').click();
  await expect.element(button('Сохранение…')).toBeDisabled();
  await expect.poll(() => change).toHaveBeenCalled();
  return save;
}

test('Escape waits for a password that is being saved, and then closes one dialog', async () => {
  const save = await startPasswordReset();
  await userEvent.keyboard('{Escape}');
  save.reject(new ServerRefusal('Нет прав', 403));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Нет прав');

  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).toHaveAccessibleName('Панель Разработчика QEL');
});

test('a save that ends late leaves the dialog of the next account open', async () => {
  const save = await startPasswordReset();
  await button('Отмена').click();
  await button('Сменить пароль @vera').click();
  save.resolve({});
  await expectNotice('Пароль @boris изменён. Все его сеансы завершены.', 'success');
  await page.getByPlaceholder(/^Новый пароль/).fill('для Веры');
  await expect.element(page.getByRole('dialog', { name: 'Новый пароль для @vera' })).toBeVisible();
});
