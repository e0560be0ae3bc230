/*
 * Checks that the update row and the update sheet agree in each named situation. Both are rendered
 * together; `pressButtons` returns what the buttons did, keyed by their labels, and afterwards the
 * status is looked up in the row's hint.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { pressButtons } from '../../settings/updates/screens/testing/pressButtons';
import type { SituationName } from '../../settings/updates/screens/testing/situations';
import { AppUpdateRow } from './AppUpdateRow';
import { AppUpdateSheet } from './AppUpdateSheet';

const ignore = () => {};
/**
 * The call expected from every button that fetches the full package.
 */
const apk = 'download forceNativeApk true';

// Each case gives the situation, the end of the row's hint, and the buttons with their calls. The
// record is compared as a whole, so one button too many fails as well; `{}` stands for a step that
// offers none.
test.each<[SituationName, string, Record<string, string>]>([
  ['Браузер: актуально', 'Проверить обновления', { 'Скачать APK внутри приложения': apk }],
  ['Android: проверка', 'Проверить обновления', { 'Скачать и переустановить APK': apk }],
  [
    'Android: интерфейс',
    'Доступна v2.0 beta 26',
    { 'Обновить без переустановки (2.0 МБ)': 'ota', 'Скачать полный APK (30.0 МБ)': apk },
  ],
  ['Android: загрузка интерфейса', 'Загрузка 50%', {}],
  ['Android: пакет', 'Доступна v2.0 beta 26', { 'Скачать и установить v2.0 beta 26': apk }],
  ['Android: загрузка пакета', 'Загрузка 50%', { 'Отменить загрузку': 'cancel' }],
  ['Android: пакет скачан', 'Скачана v2.0 beta 27', { 'Установить скачанную v2.0 beta 27': apk }],
  [
    'Android: нет разрешения',
    'Доступна v2.0 beta 26',
    { 'Разрешить установку для QEL': 'settings', 'Попробовать установить сейчас': 'install' },
  ],
  [
    'Android: установка',
    'Доступна v2.0 beta 26',
    { 'Установить скачанный APK': 'install', 'Скачать заново': 'download forceDownload true' },
  ],
])('the status of the row and the buttons of the sheet: %s', async (situation, status, buttons) => {
  // Without developer rights the hint has no version code, which the exact text below relies on.
  const screen = (
    <>
      <AppUpdateRow isDev={false} onClick={ignore} />
      <AppUpdateSheet onVersionTap={ignore} onClose={ignore} />
    </>
  );
  expect(await pressButtons(screen, situation)).toEqual(buttons);
  await expect.element(page.getByText(`Версия QEL v2.0 beta 25 • ${status}`)).toBeInTheDocument();
});
