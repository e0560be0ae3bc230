/*
 * Draws the developer form for the server's sticker import bot: a switch, a token and an API
 * address. `useBotSettings` holds the drafts and the actions; the panel calls it once and hands
 * the result to its parts, so all of them show and edit the same form. Saving goes through the
 * panel's `onSave`, while testing, refreshing and clearing the token have buttons of their own.
 */
import { Check, RefreshCw, Save, Send, Zap } from 'lucide-react';
import { useState } from 'react';
import { DEFAULT_BOT_API_BASE_URL } from '../../../protocol/stickers';
import { SecretField } from '../../settings/developer/services/fields';
import {
  ActionBar,
  MessageLine,
  PanelHead,
  PanelLoading,
  ServicePanel,
  WrappingRow,
} from '../../settings/developer/services/ServicePanel';
import { Switch } from '../../widgets/fields/Switch';
import { TextField } from '../../widgets/fields/TextField';
import { Badge } from '../../widgets/kit/Badge';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { EXAMPLE_BOT_TOKEN, EXAMPLE_PACK_LINK } from '../client/telegramImport';
import css from './DevTelegramPanel.module.css';
import { type BotSettings, useBotSettings } from './useBotSettings';

export default function DevTelegramPanel() {
  const form = useBotSettings();
  // `action` names the running action and so picks the button that shows as busy. While a token is
  // being cleared it is 'clear', and neither button at the bottom does.
  const { status, action, message } = form;

  // Must stay below the hook call, since hooks have to run on every render. The drafts live in
  // this component, so a typed token outlasts a spell in which the form is replaced by this line.
  if (form.loading) return <PanelLoading>Загрузка настроек Telegram...</PanelLoading>;
  // Testing needs a typed or a stored token, but not a loaded status: `12:token` in the field is
  // enough, while three spaces with nothing stored leave the button disabled. Saving depends on
  // `canSave` instead, and the hint says why when there is no status.
  return (
    <ServicePanel onSave={() => form.saveTelegramBotConfig(false)}>
      <StatusBox form={form} />
      <MessageLine message={message} />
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
      <ActionBar hint={!status && <p>Настройки не загружены: нажмите «Обновить статус», чтобы сохранять</p>}>
        <Button type="submit" look="primary" icon={Save} busy={action === 'save'} disabled={!form.canSave}>
          Сохранить
        </Button>
        <Button
          icon={Zap}
          busy={action === 'test'}
          disabled={form.isBusy || !(form.botToken.trim() || status?.hasBotToken)}
          onClick={form.testTelegramBot}
        >
          Проверить бота
        </Button>
      </ActionBar>
    </ServicePanel>
  );
}

/**
 * Shows what the server last reported, not the drafts: a token being typed changes nothing here
 * until it is saved. The stored token appears only in its masked form.
 */
function StatusBox({ form: { status, isBusy, reload } }: { form: BotSettings }) {
  return (
    <Card>
      <PanelHead icon={Send} title="Импорт стикеров Telegram">
        <IconButton size="small" icon={RefreshCw} label="Обновить статус" disabled={isBusy} onClick={() => reload()} />
      </PanelHead>
      <p>
        Укажите токен любого бота из <b>@BotFather</b> — пользователи смогут импортировать стикерпаки по ссылке{' '}
        <code>{EXAMPLE_PACK_LINK}</code> в 1 клик.
      </p>
      <WrappingRow>
        {status?.hasBotToken ? (
          <Badge tone="ready">
            <Icon of={Check} size={12} /> Токен задан: {status.botTokenMasked}
          </Badge>
        ) : (
          <Badge tone="missing">Токен на сервере не задан</Badge>
        )}
        {status?.workingIp && <Badge>IPv4 маршрут: {status.workingIp}</Badge>}
      </WrappingRow>
    </Card>
  );
}

function TokenField({ form }: { form: BotSettings }) {
  const { status, isBusy, saveTelegramBotConfig } = form;
  // Clearing is a save with a flag, so it also sends the switch and the address as they stand in
  // the form, and a typed token is emptied once it succeeds.
  const clear = { label: 'Очистить сохранённый токен', disabled: isBusy, onClick: () => saveTelegramBotConfig(true) };

  // Clearing is offered only for a token whose source is 'db'; one from another source counts as
  // set but gets no clear button. The field never holds the stored token, so the placeholder tells
  // that leaving it empty keeps the current one.
  return (
    <SecretField
      label="Токен Telegram-бота (BotFather)"
      noun="токен"
      placeholder={status?.hasBotToken ? 'Оставьте пустым, чтобы сохранить текущий' : EXAMPLE_BOT_TOKEN}
      clear={status?.hasBotToken && status.botTokenSource === 'db' && clear}
      value={form.botToken}
      onChange={form.setBotToken}
    />
  );
}

function AddressField({ form }: { form: BotSettings }) {
  // Only the visibility is local. The address belongs to the form, so hiding the field keeps an
  // edit, and the next save or test still sends it.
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
            data-qel-stored={form.status?.apiBaseUrl}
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
