/*
 * Draws the settings of an AI provider: presets, address, key, chat model and summary model. The
 * three components keep no state and work on the one `provider` object, so a preset or a chosen
 * model shows at once in the other fields. Changes go to the form through `bind`, `edit` and
 * `choosePreset`; only clearing the key calls `save` from here. Without a `status` the fields are
 * still drawn, but presets and recommended models are absent.
 */
import { STARTING_AI_SETTINGS } from '../../../protocol/bots/aiSettings';
import { ChoiceField, SecretField, SettingField } from '../../settings/developer/services/fields';
import { WrappingRow } from '../../settings/developer/services/ServicePanel';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { isPresetChosen } from './aiForm';
import css from './ChatFields.module.css';
import { mainKeyTexts } from './statusTexts';
import type { AiProvider } from './useAiProvider';

/**
 * The value is a marker and not a model id: `choose` turns it into the `isOwnModel` flag, so it
 * does not reach `chatModel` from the list.
 */
const OWN_MODEL = { value: '__custom__', label: 'Своя модель (любой Model ID)...' };

/** The provider, its key and its chat models. */
export function ChatFields({ provider }: { provider: AiProvider }) {
  const { status, statusForKey, form, bind, isBusy, save } = provider;
  // Offered only while the key in use comes from the settings, and disabled during a running save.
  const clear = { label: 'Очистить сохранённый ключ', disabled: isBusy, onClick: () => save('apiKey') };

  return (
    <>
      <Presets provider={provider} />
      <SettingField
        label="Base URL (OpenAI / Groq / OpenRouter / DeepSeek / Proxy / Ollama)"
        inputMode="url"
        placeholder={STARTING_AI_SETTINGS.baseUrl}
        {...bind('baseUrl')}
      />
      <SecretField
        label="API Key (gsk_... / sk-...)"
        noun="ключ"
        clear={status?.apiKeySource === 'settings' && clear}
        state={mainKeyTexts(status).state}
        placeholder={mainKeyTexts(statusForKey('apiKey')).placeholder}
        {...bind('apiKey')}
      />
      <ChatModel provider={provider} />
      <SettingField
        label="Модель тезисов (пусто = использовать основную модель)"
        placeholder={`По умолчанию: ${form.chatModel}`}
        {...bind('summaryModel')}
      />
    </>
  );
}

function Presets({ provider: { status, form, choosePreset } }: { provider: AiProvider }) {
  // Covers a missing status as well as an empty list, so no legend stands above an empty row.
  if (!status?.providerPresets.length) return null;
  return (
    <fieldset className={css.presets}>
      <legend>Быстрый выбор провайдера</legend>
      <WrappingRow>
        {status.providerPresets.map((preset) => {
          // Worked out from the form at each draw and not remembered from the click, so the mark
          // follows the current values.
          const isChosen = isPresetChosen(form, preset);
          return (
            <Button
              key={preset.id}
              size="small"
              look={isChosen ? 'primary' : 'raised'}
              aria-pressed={isChosen}
              onClick={() => choosePreset(preset)}
            >
              {preset.label}
            </Button>
          );
        })}
      </WrappingRow>
    </fieldset>
  );
}

function ChatModel({ provider: { status, form, edit, bind } }: { provider: AiProvider }) {
  // Empty without a status, which leaves the own model as the only option.
  const recommended = status?.recommendedModels.map(({ id, label }) => ({ value: id, label })) ?? [];
  // Choosing 'gpt-4o-mini' gives `{ isOwnModel: false, chatModel: 'gpt-4o-mini' }`, while
  // '__custom__' gives only `{ isOwnModel: true }`. The flag decides whether the free text field
  // appears, and that field is bound to the same `chatModel`.
  const choose = (value: string) =>
    edit(value === OWN_MODEL.value ? { isOwnModel: true } : { isOwnModel: false, chatModel: value });

  return (
    <>
      <ChoiceField
        label="Основная модель общения"
        options={[...recommended, OWN_MODEL]}
        value={form.isOwnModel ? OWN_MODEL.value : form.chatModel}
        onChange={choose}
      />
      {form.isOwnModel && (
        <TextField
          aria-label="Model ID"
          data-qel-custom-chat-model="true"
          spellCheck={false}
          placeholder="Например: gpt-4o-mini, deepseek-chat, claude-3-5-sonnet, qwen2.5:14b..."
          {...bind('chatModel')}
        />
      )}
    </>
  );
}
