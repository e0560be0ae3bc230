/*
 * Shows folding instructions for the two ways to connect the disk, by a ready token or by an
 * application of one's own. For the second way it also offers the redirect address that the server
 * reported, with a button to copy it.
 */
import { Check, Copy } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { copyTextToClipboard } from '../../widgets/kit/copyText';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { showNotice } from '../../widgets/notices/notices';
import css from './HowToConnect.module.css';

/**
 * The address comes with the status, so the row for it is left out as long as callbackUrl is
 * undefined or empty.
 */
export function HowToConnect({ callbackUrl }: { callbackUrl?: string }) {
  const [isOpen, setIsOpen] = useState(false);

  // The toggle needs type="button": a button's default type is submit, and inside the settings
  // form a click would save. The arrow is hidden from screen readers because aria-expanded already
  // tells them the state. Folding removes the steps from the page, and the copied mark goes with
  // them.
  return (
    <Card>
      <button type="button" className={css.toggle} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        Как подключить Яндекс Диск за 30 секунд <span aria-hidden="true">{isOpen ? '▲' : '▼'}</span>
      </button>
      {isOpen && (
        <div className={css.steps}>
          <h4>Способ 1 — Быстрый (1 токен, без создания приложения):</h4>
          <ol>
            <li>
              Откройте <b>yandex.ru/dev/disk/poligon</b> и нажмите «Получить OAuth-токен».
            </li>
            <li>
              Вставьте токен в поле «OAuth-токен Яндекс Диска» ниже, включите автовыгрузку → «Сохранить» → «Проверить».
            </li>
          </ol>
          <h4>Способ 2 — Своё приложение Яндекс ID (с автообновлением):</h4>
          <ol>
            <li>
              Откройте <b>oauth.yandex.ru/client/new</b> → платформа <i>Веб-сервисы</i>.
            </li>
            <li>
              Укажите Redirect URI (кнопка копирования ниже) и отметьте права <b>Яндекс Диск REST API</b> (
              <i>Доступ к папке приложения</i> или <i>Чтение + Запись</i>, и <i>Доступ к информации о Диске</i>).
            </li>
            <li>Скопируйте Client ID и Client Secret ниже и нажмите «Войти через Яндекс ID».</li>
          </ol>
          {callbackUrl && <RedirectAddress url={callbackUrl} />}
        </div>
      )}
    </Card>
  );
}

function RedirectAddress({ url }: { url: string }) {
  const [isCopied, showCopied] = useBriefFlag();

  // The outcome arrives as a value: only a successful copy raises the mark, and otherwise a notice
  // appears.
  async function copy(): Promise<void> {
    if (await copyTextToClipboard(url)) showCopied();
    else showNotice('Не удалось скопировать', 'error');
  }

  // The address is also shown as text, so it can still be selected by hand when copying fails.
  return (
    <div className={css.address}>
      <code>{url}</code>
      <Button size="small" icon={isCopied ? Check : Copy} onClick={copy}>
        {isCopied ? 'Скопировано' : 'URI'}
      </Button>
    </div>
  );
}
