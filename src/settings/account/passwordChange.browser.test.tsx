/*
 * Fills in and submits the password form in a real browser, with `changePassword` replaced by each
 * test. `Form` joins the hook, the fields and an alert that shows the error. The tests cover input
 * that is stopped before sending, failures from the server, and an answer that arrives after the
 * form has gone.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser } from '../../../protocol/records';
import { ServerRefusal, Unreachable } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { noticeStore } from '../../widgets/notices/notices';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { PasswordChangeFields, usePasswordChange } from './passwordChange';

function Form() {
  // Each outcome has its own text, so an assertion can tell which one was shown.
  const form = usePasswordChange({ changed: 'Готово', failed: { refused: 'Отказ', unreachable: 'Нет связи' } });
  return (
    <>
      <PasswordChangeFields form={form} />
      <p role="alert">{form.error}</p>
      <button type="button" onClick={form.submitPasswordChange}>
        Сменить
      </button>
    </>
  );
}

async function submit(changePassword: Session['changePassword'], current: string, next: string, repeated: string) {
  const screen = await render(
    <SessionProvider session={standInSession({ user: { username: 'anna' } as OwnUser }, { changePassword })}>
      <Form />
    </SessionProvider>,
  );
  await page.getByPlaceholder('Текущий пароль').fill(current);
  await page.getByPlaceholder(/^Новый пароль/).fill(next);
  await page.getByPlaceholder('Повторите новый пароль').fill(repeated);
  await page.getByRole('button', { name: 'Сменить' }).click();
  return screen;
}

// The first row has several mistakes at once, and the missing current password is reported because
// it is checked before `readValid` runs. In the last row both new passwords are long enough, at 12
// and 11 characters, so only the comparison can fail.
test.each([
  ['', 'мало', '', 'Введите текущий пароль'],
  ['старый', 'мало', 'мало', 'Новый пароль должен содержать минимум 6 символов'],
  ['старый', 'новая гавань', 'новая гавен', 'Пароли не совпадают'],
])('"%s", "%s" and "%s" are not sent: %s', async (current, next, repeated, mistake) => {
  const changePassword = vi.fn();
  await submit(changePassword, current, next, repeated);
  await expect.element(page.getByRole('alert')).toHaveTextContent(mistake);
  expect(changePassword).not.toHaveBeenCalled();
});

// A refusal shows the server's own reason instead of "Отказ", while an unreachable server shows
// the form's wording instead of the error's message.
test.each([
  [new ServerRefusal('Текущий пароль указан неверно', 403), 'Текущий пароль указан неверно'],
  [new Unreachable('Сервер не отвечает'), 'Нет связи'],
])('after %s the fields keep their text', async (failure, shown) => {
  const changePassword = vi.fn().mockRejectedValue(failure);
  await submit(changePassword, 'старый', 'новая гавань', 'новая гавань');
  await expect.element(page.getByRole('alert')).toHaveTextContent(shown);
  expect(changePassword).toHaveBeenCalledExactlyOnceWith('старый', 'новая гавань');
  await expect.element(page.getByPlaceholder('Повторите новый пароль')).toHaveValue('новая гавань');
});

test('a password that is changed after the form was closed is told all the same', async () => {
  let answer = () => {};
  // `answer` does nothing until the form has called this, so the submission must come before
  // `answer()`.
  const changePassword = () => new Promise<void>((resolve) => (answer = resolve));
  const screen = await submit(changePassword, 'старый', 'новая гавань', 'новая гавань');
  await screen.unmount();
  answer();
  // The notice lives in a store outside the component, so it can be read after the unmount.
  await expect.poll(noticeStore.getState).toEqual({ text: 'Готово', tone: 'success' });
});
