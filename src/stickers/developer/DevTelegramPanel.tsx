import { Check, Eye, EyeOff, RefreshCw, Save, Send, Trash2, Zap } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { DEFAULT_BOT_API_BASE_URL } from '../../../protocol/stickers';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { FieldLabel } from '../../widgets/kit/FieldLabel';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Spinner } from '../../widgets/kit/Spinner';
import { Switch } from '../../widgets/kit/Switch';
import { TextField } from '../../widgets/kit/TextField';
import { EXAMPLE_BOT_TOKEN, EXAMPLE_PACK_LINK, ImportBadge } from '../importHints';
import css from './DevTelegramPanel.module.css';
import { type BotSettings, useBotSettings } from './useBotSettings';

export default function DevTelegramPanel() {
  const form = useBotSettings();
  const { status, action, message } = form;

  if (form.loading)
    return (
      <p className={css.loading}>
        <Spinner /> Загрузка настроек Telegram...
      </p>
    );
  return (
    <div className={css.panel}>
      <StatusBox form={form} />
      {message && <Message {...message} />}
      <Switch label="Включить серверный импорт по ссылке" checked={form.enabled} onChange={form.setEnabled} />
      <TokenField form={form} />
      <AddressField form={form} />
      <Card>
        <h3>Как получить токен за 1 минуту:</h3>
        <p>
          1. Откройте <b>@BotFather</b> в Telegram и отправьте <code>/newbot</code>.
        </p>
        <p>
          2. Задайте любое имя и юзернейм, оканчивающийся на <code>bot</code>.
        </p>
        <p>3. Скопируйте выданный HTTP API токен, вставьте выше и нажмите «Сохранить».</p>
      </Card>
      <div className={css.bar}>
        <Button
          look="primary"
          icon={Save}
          busy={action === 'save'}
          disabled={action !== null}
          onClick={() => form.saveTelegramBotConfig(false)}
        >
          Сохранить
        </Button>
        <Button
          icon={Zap}
          busy={action === 'test'}
          disabled={action !== null || !(form.botToken.trim() || status?.hasBotToken)}
          onClick={form.testTelegramBot}
        >
          Проверить бота
        </Button>
      </div>
    </div>
  );
}

function StatusBox({ form: { status, action, refresh } }: { form: BotSettings }) {
  return (
    <Card>
      <div className={css.head}>
        <Icon of={Send} size={20} />
        <h3>Импорт стикеров Telegram</h3>
        <IconButton
          size="small"
          icon={RefreshCw}
          label="Обновить статус"
          disabled={action !== null}
          onClick={refresh}
        />
      </div>
      <p>
        Укажите токен любого бота из <b>@BotFather</b> — пользователи смогут импортировать стикерпаки по ссылке{' '}
        <code>{EXAMPLE_PACK_LINK}</code> в 1 клик.
      </p>
      <div className={css.badges}>
        {status?.hasBotToken ? (
          <ImportBadge tone="ready">
            <Icon of={Check} size={12} /> Токен задан: {status.botTokenMasked}
          </ImportBadge>
        ) : (
          <ImportBadge tone="missing">Токен на сервере не задан</ImportBadge>
        )}
        {status?.workingIp && <ImportBadge>IPv4 маршрут: {status.workingIp}</ImportBadge>}
      </div>
    </Card>
  );
}

function Message({ kind, text }: NonNullable<BotSettings['message']>) {
  const line = useRef<HTMLParagraphElement>(null);
  // The buttons stay on the screen while this place may be scrolled away.
  useEffect(() => void line.current?.scrollIntoView({ block: 'nearest' }), []);
  return (
    <p ref={line} role={kind === 'ok' ? 'status' : 'alert'} className={css[kind]}>
      {text}
    </p>
  );
}

function TokenField({ form }: { form: BotSettings }) {
  const { status, action } = form;
  const id = useId();
  const [isShown, setIsShown] = useState(false);

  return (
    <div>
      <FieldLabel htmlFor={id}>Токен Telegram-бота (BotFather)</FieldLabel>
      <div className={css.token}>
        <TextField
          id={id}
          type={isShown ? 'text' : 'password'}
          // Keeps the browser from filling in the account's password.
          autoComplete="one-time-code"
          spellCheck={false}
          placeholder={status?.hasBotToken ? 'Оставьте пустым, чтобы сохранить текущий' : EXAMPLE_BOT_TOKEN}
          value={form.botToken}
          onChange={form.setBotToken}
          suffix={
            <IconButton
              icon={isShown ? EyeOff : Eye}
              label={isShown ? 'Скрыть токен' : 'Показать токен'}
              onClick={() => setIsShown(!isShown)}
            />
          }
        />
        {status?.hasBotToken && status.botTokenSource === 'db' && (
          <IconButton
            danger
            icon={Trash2}
            label="Очистить сохранённый токен"
            disabled={action !== null}
            onClick={() => form.saveTelegramBotConfig(true)}
          />
        )}
      </div>
    </div>
  );
}

function AddressField({ form }: { form: BotSettings }) {
  const [isShown, setIsShown] = useState(false);

  return (
    <div className={css.address}>
      <Button look="plain" size="small" aria-expanded={isShown} onClick={() => setIsShown(!isShown)}>
        {isShown ? 'Скрыть API URL' : 'Настроить Bot API Base URL (опционально)'}
      </Button>
      {isShown && (
        <>
          <TextField
            aria-label="Bot API Base URL"
            inputMode="url"
            placeholder={DEFAULT_BOT_API_BASE_URL}
            value={form.apiBaseUrl}
            onChange={form.setApiBaseUrl}
          />
          <p>
            По умолчанию <code>{DEFAULT_BOT_API_BASE_URL}</code> (с автоматическим IPv4 fallback).
          </p>
        </>
      )}
    </div>
  );
}
