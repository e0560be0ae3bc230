/*
 * Puts the update section into named situations in a browser, then checks what its buttons do and
 * that a failure appears once. `pressButtons` yields a map from button label to action, which is
 * compared as a whole, so a missing or extra button fails the test too.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { pressButtons } from '../../settings/updates/screens/testing/pressButtons';
import type { SituationName } from '../../settings/updates/screens/testing/situations';
import { UpdateSettings } from './UpdateSettings';

const screen = <UpdateSettings onOpenDevActivation={() => {}} />;
const [setup, portable, apk] = ['download kind setup', 'download kind portable', 'download kind apk'];
/**
 * Shared by the two desktop situations that offer both files beside the install buttons.
 */
const installer = { 'Скачать обновление (90.0 МБ)': setup, 'Или скачать портативную QEL.exe': portable };

test.each<[SituationName, Record<string, string>]>([
  ['Нет ответа сервера', {}],
  [
    'Браузер: файл сохранён',
    { 'Переустановить текущую версию': setup, 'Portable (.exe)': portable, 'Android (.apk)': apk },
  ],
  ['Браузер: обновление', { 'Обновить без переустановки': 'ota', 'Или скачать установщик вручную': setup }],
  ['ПК: портативная', { 'Скачать QEL.exe (80.0 МБ)': portable, 'Или скачать установщик QEL_Setup.exe': setup }],
  ['ПК: загрузка', { Отменить: 'cancel' }],
  [
    'ПК: готово, но другой файл не скачан',
    { 'Установить и перезапустить': 'install', 'Открыть в папке Загрузки': 'folder', ...installer },
  ],
  ['ПК: готово', { 'Установить и перезапустить': 'install', 'Открыть в папке Загрузки': 'folder', ...installer }],
])('the buttons of the section: %s', async (situation, buttons) => {
  // The check button is expected in every situation, so it is added here. An empty record, as for
  // a server that does not answer, means it is the only button.
  expect(await pressButtons(screen, situation)).toEqual({ 'Проверить обновление': 'check', ...buttons });
});

test.each<[SituationName, string]>([
  ['Нет ответа сервера', 'Не удалось связаться с сервером обновлений'],
  ['ПК: ошибка', 'Ошибка сервера HTTP 404'],
])('a failure is shown once: %s', async (situation, text) => {
  // Called here to bring the section into the situation; its result is not used. Comparing the
  // whole list of alerts catches a text drawn twice.
  await pressButtons(screen, situation);
  const alerts = page.getByRole('alert').elements();
  expect(alerts.map((alert) => alert.textContent)).toEqual([text]);
});
