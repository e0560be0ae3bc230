/*
 * Lays out the developer's settings for the AI provider. The panel calls `useAiProvider` once and
 * hands the same result to each section, so they all edit one form and see one server status.
 * Edits stay in that form until the submit button saves it whole; testing and reloading work on
 * what the server holds.
 */
import { Bot, CircleCheck, RefreshCw, Save, Zap } from 'lucide-react';
import {
  ActionBar,
  LastError,
  MessageLine,
  PanelHead,
  PanelLoading,
  ServicePanel,
} from '../../settings/developer/services/ServicePanel';
import { Switch } from '../../widgets/fields/Switch';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { IconButton } from '../../widgets/kit/IconButton';
import { ChatFields } from './ChatFields';
import css from './DevAiBotPanel.module.css';
import { RecognitionFields, SynthesisFields } from './SpeechFields';
import { testHint } from './statusTexts';
import { type AiProvider, useAiProvider } from './useAiProvider';

export default function DevAiBotPanel() {
  const provider = useAiProvider();
  const { status, message } = provider;

  if (provider.loading) return <PanelLoading>Загрузка настроек AI-провайдера...</PanelLoading>;
  // The server's last error gives way to a message about the latest action, so the two are not
  // shown together.
  return (
    <ServicePanel onSave={provider.save}>
      <StatusCard provider={provider} />
      <MessageLine message={message} />
      {status?.lastError && !message && <LastError>Последняя ошибка AI API: {status.lastError}</LastError>}
      <ChatFields provider={provider} />
      <RecognitionFields provider={provider} />
      <SynthesisFields provider={provider} />
      <Actions provider={provider} />
    </ServicePanel>
  );
}

/**
 * The switch shows the form while the tick shows the saved status. Turning the switch on therefore
 * brings no tick until a save has succeeded and a key is stored.
 */
function StatusCard({ provider: { status, form, edit } }: { provider: AiProvider }) {
  const title = (
    <>
      AI API (OpenAI-совместимый){' '}
      {status?.enabled && status.hasApiKey && (
        <CircleCheck size={16} role="img" aria-label="Настроен и включён" className={css.ready} />
      )}
    </>
  );
  return (
    <Card>
      <PanelHead icon={Bot} title={title} />
      <div className={css.summary}>
        <p>
          Ботов в группах: {status?.activeBots ?? 0} активов (всего {status?.totalBots ?? 0})
        </p>
        <div>
          <Switch label="Вкл" checked={form.enabled} onChange={(enabled) => edit({ enabled })} />
        </div>
      </div>
    </Card>
  );
}

function Actions({ provider }: { provider: AiProvider }) {
  const { action, isBusy } = provider;
  // Takes the switch from the form but the rest from the server. An undefined hint is what allows
  // a test; otherwise the same text stands in the bar and as the button's title.
  const hint = testHint(provider.form.enabled, provider.status);

  // Saving depends on `canSave`, which stays false until a status has loaded. Reloading needs only
  // that nothing is running, so it is the way out after a failed first load.
  return (
    <ActionBar hint={hint && <p data-qel-aibot-test-hint="true">{hint}</p>}>
      <Button type="submit" look="primary" icon={Save} busy={action === 'save'} disabled={!provider.canSave}>
        Сохранить
      </Button>
      <Button
        icon={Zap}
        title={hint ?? 'Проверить соединение с AI API'}
        busy={action === 'test'}
        disabled={isBusy || hint !== undefined}
        onClick={provider.test}
      >
        Проверить
      </Button>
      <IconButton icon={RefreshCw} label="Обновить статус" disabled={isBusy} onClick={() => provider.reload()} />
    </ActionBar>
  );
}
