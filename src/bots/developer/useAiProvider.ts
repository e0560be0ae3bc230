/*
 * Keeps the editable form of the AI provider and joins it with the server's status and the running
 * action from `useServicePanel`. A loaded status flows into the form through `fillForm`; edits and
 * presets change only the form; a save sends it whole and fills it again from the answer. Typed
 * keys are held in the form alone and are emptied after a successful save.
 */
import { useCallback, useMemo, useState } from 'react';
import type { AiBotProviderStatus, AiKey, AiProviderPreset } from '../../../protocol/bots/aiSettings';
import { useServicePanel } from '../../settings/developer/services/useServicePanel';
import { useSession } from '../../widgets/session/SessionProvider';
import {
  type AiForm,
  applyAiProviderPreset,
  applyAiProviderStatus,
  keepsAddress,
  NO_TYPED_KEYS,
  STARTING_FORM,
  settingsChange,
} from './aiForm';
import { createAiProviderClient } from './aiProviderClient';

const CLEARED_TEXTS = {
  apiKey: 'Основной API-ключ удалён',
  whisperApiKey: 'Отдельный Whisper-ключ удалён (будет использоваться основной)',
  ttsApiKey: 'Отдельный TTS-ключ удалён',
} satisfies Record<AiKey, string>;

/**
 * Derived from the hook, so whatever it returns reaches the sections' props without a second
 * declaration.
 */
export type AiProvider = ReturnType<typeof useAiProvider>;

/** The form for the server's AI provider. */
export function useAiProvider() {
  const { server } = useSession().environment;
  // Made once per server, so the load function given to the panel stays the same between renders.
  const client = useMemo(() => createAiProviderClient(server), [server]);
  const [form, setForm] = useState(STARTING_FORM);
  // The updater sees the latest form, which decides which typed keys survive. With no
  // dependencies, the callback keeps its identity.
  const fillForm = useCallback((status: AiBotProviderStatus) => {
    setForm((typed) => applyAiProviderStatus(typed, status));
  }, []);
  const panel = useServicePanel<AiBotProviderStatus, 'save' | 'clear' | 'test'>(client.loadAiProviderStatus, fillForm);

  const edit = (change: Partial<AiForm>) => setForm((typed) => ({ ...typed, ...change }));
  /** The value and the handler of one field. */
  const bind = <Name extends keyof AiForm>(name: Name) => ({
    value: form[name],
    'data-qel-stored': { ...STARTING_FORM, ...panel.status }[name],
    onChange: (value: AiForm[Name]) => edit({ [name]: value }),
  });

  /** The status as far as it holds for the address in the form: a stored key isn't used for another one. */
  const statusForKey = (key: AiKey) => (panel.status && keepsAddress(form, panel.status, key) ? panel.status : null);

  function choosePreset(preset: AiProviderPreset): void {
    // Without a status it is unknown which models are recommended, so a preset can't be applied.
    if (!panel.status) return;
    setForm(applyAiProviderPreset(form, preset, panel.status));
    const text = `Выбран пресет ${preset.label} (при необходимости подправьте модель или Base URL и нажмите «Сохранить»)`;
    panel.setMessage({ kind: 'ok', text });
  }

  const save = (clearedKey?: AiKey) =>
    panel.run(clearedKey ? 'clear' : 'save', async () => {
      // If this throws, nothing below runs, and the typed keys stay for another try.
      const saved = await client.saveAiBotSettings(settingsChange(form, clearedKey));
      panel.takeSavedStatus(saved);
      fillForm(saved);
      // Has to follow `fillForm`, which keeps a typed key whose address is unchanged.
      edit(NO_TYPED_KEYS);
      return clearedKey ? CLEARED_TEXTS[clearedKey] : 'Настройки AI-бота сохранены';
    });

  async function test(): Promise<void> {
    const outcome = await panel.run('test', async () => {
      // If the answer names no model, the message falls back on the one in the form.
      const { chatModel, sample } = await client.testAiBotConnection();
      return `API на связи! Модель: ${chatModel || form.chatModel} (ответ: «${sample}»)`;
    });
    // A test that the server answered with a failure is followed by a reload too. Only an
    // unreachable server is not asked again.
    if (outcome !== 'unreachable') await panel.reload();
  }

  return { ...panel, form, edit, bind, statusForKey, choosePreset, save, test };
}
