/*
 * Shows the chat background in a small preview with two sample messages, and below it the buttons
 * and options that change it. State and actions come from `useChatBackground`, and the preview
 * draws them with `ChatBackgroundLayer`. A chosen file goes from the picker to `uploadFile`, and
 * `report` turns success into a notice, while a failure is shown through `error`. The reset button
 * and the option rows are there only while a picture is set.
 */
import { Image, Trash2, Upload } from 'lucide-react';
import { useRef } from 'react';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { FilePicker } from '../../widgets/kit/FilePicker';
import { Icon } from '../../widgets/kit/Icon';
import { showNotice } from '../../widgets/notices/notices';
import { ChatBackgroundLayer } from '../chatBackground/ChatBackgroundLayer';
import { useChatBackground } from '../chatBackground/useChatBackground';
import css from './ChatBackgroundControls.module.css';
import { OptionRow } from './OptionRow';
import panel from './ThemeAppearancePanel.module.css';

/**
 * The keys are the option values handed to `setSettings`, the texts are what the buttons say.
 * `OptionRow` draws the buttons in the order written here.
 */
const DIM_OPTIONS = { none: '0%', light: '25%', medium: '45%', dark: '65%' } as const;
const BLUR_OPTIONS = { none: 'Нет', soft: 'Лёгкое', strong: 'Сильное' } as const;
const FIT_OPTIONS = { cover: 'Заполнить', contain: 'Целиком', repeat: 'Плитка' } as const;

/** The person's own picture behind the messages of every chat on this device. */
export function ChatBackgroundControls() {
  // The picker's own input, which `choose` clicks so that the upload button opens the file dialog.
  const input = useRef<HTMLInputElement>(null);
  const { chatBgUrl, settings, uploading, error, setError, uploadFile, clearBg, setSettings } = useChatBackground();
  // An empty address means no picture. This decides the upload button's text and whether there is
  // anything to reset or adjust.
  const hasPicture = chatBgUrl !== '';

  // A failure stands in the red line already.
  const report = (change: Promise<void>, success: string) =>
    change.then(
      () => showNotice(success, 'success'),
      () => undefined,
    );

  // The old complaint goes before the dialog opens, so it is gone even when the person closes the
  // dialog without a file.
  const choose = () => {
    setError(null);
    input.current?.click();
  };
  // `report` already handles the rejection, so its promise can be dropped here.
  const clear = () => void report(clearBg(), 'Фон чата сброшен');

  // Without a picture `data-qel-has-chat-bg` is `undefined`, not 'false': React then leaves the
  // attribute out, and a selector that asks for its presence doesn't match. Each option row hands
  // on just the field it changes, for example `{ blur: 'soft' }`.
  return (
    <section className={`${panel.section} ${panel.ruled}`} data-qel-chat-bg-controls="true">
      <header className={panel.head}>
        <h3>
          <Icon of={Image} size={20} />
          Фон чата
        </h3>
        <p>Своя картинка или анимированный GIF (виден только вам)</p>
      </header>

      <div
        className={css.preview}
        data-qel-chat-bg-preview="true"
        data-qel-has-chat-bg={hasPicture ? 'true' : undefined}
      >
        <ChatBackgroundLayer chatBgUrl={chatBgUrl} settings={settings} />
        <p className={css.incoming}>Привет! Как смотрится твой новый фон?</p>
        <p className={css.outgoing}>Супер, сообщения читаются чётко ✨</p>
      </div>

      <FilePicker
        ref={input}
        accept="image/png,image/jpeg,image/webp,image/gif"
        onFiles={([file]) => void report(uploadFile(file), 'Фон чата обновлён')}
        data-qel-chat-bg-input="true"
      />
      <div className={css.buttons}>
        <Button className={css.upload} icon={Upload} busy={uploading} onClick={choose}>
          {uploading ? 'Загрузка...' : hasPicture ? 'Заменить фото / GIF' : 'Загрузить фото / GIF'}
        </Button>
        {hasPicture && (
          <Button
            look="danger"
            icon={Trash2}
            disabled={uploading}
            onClick={clear}
            className={css.reset}
            data-qel-chat-bg-clear="true"
          >
            Сбросить фон
          </Button>
        )}
      </div>
      {error && <ErrorLine>{error}</ErrorLine>}
      <p className={panel.hint}>
        Поддерживаются JPEG, PNG, WebP и GIF до 20 МБ. Тема и фон чата сохраняются локально на этом устройстве и не
        привязаны к аккаунту.
      </p>

      {hasPicture && (
        <Card>
          <OptionRow
            label="Затемнение"
            mark="data-qel-chat-bg-dim-opt"
            options={DIM_OPTIONS}
            value={settings.dim}
            onChange={(dim) => void setSettings({ dim })}
          />
          <OptionRow
            label="Размытие"
            mark="data-qel-chat-bg-blur-opt"
            options={BLUR_OPTIONS}
            value={settings.blur}
            onChange={(blur) => void setSettings({ blur })}
          />
          <OptionRow
            label="Формат"
            mark="data-qel-chat-bg-fit-opt"
            options={FIT_OPTIONS}
            value={settings.fit}
            onChange={(fit) => void setSettings({ fit })}
          />
        </Card>
      )}
    </section>
  );
}
