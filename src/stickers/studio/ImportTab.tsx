/*
 * Offers two ways to bring in Telegram stickers: an import by link that runs on the server, and an
 * upload of files already downloaded. Both cards keep their fields in the store of `packImport`,
 * so the inputs are controlled from there and keep their text while the components come and go.
 * The link form writes its fields to that store and then starts the import without arguments; the
 * file card passes its files, name and visibility directly. Progress of the link import comes back
 * as `job`, which drives the button's label and the progress box.
 */
import { ImagePlus, Send, Upload } from 'lucide-react';
import { type FormEvent, useId } from 'react';
import { useStore } from 'zustand';
import type { StickerImportJob } from '../../../protocol/stickers';
import { FieldLabel } from '../../widgets/fields/FieldLabel';
import { Switch } from '../../widgets/fields/Switch';
import { TextField } from '../../widgets/fields/TextField';
import { OneLine } from '../../widgets/format/OneLine';
import { Badge } from '../../widgets/kit/Badge';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { Icon } from '../../widgets/kit/Icon';
import { ProgressBar } from '../../widgets/kit/ProgressBar';
import { EXAMPLE_BOT_TOKEN, EXAMPLE_PACK_LINK } from '../client/telegramImport';
import { FileButton } from './FileButton';
import css from './ImportTab.module.css';
import { useStickerLimits, useStudio, useStudioState } from './studio';

export function ImportTab() {
  return (
    <div className={css.boxes}>
      <ImportByLink />
      <ImportOfFiles />
    </div>
  );
}

function ImportByLink() {
  const { packImport } = useStudio();
  const { maxStickersPerPack } = useStickerLimits();
  // Until the status is there no badge is shown, so neither readiness nor a missing token is
  // claimed too early.
  const status = useStore(packImport.store, (state) => state.status);
  // The box stays for as long as there is a job, whatever its status, so the final counts remain
  // readable after the import has ended.
  const job = useStore(packImport.store, (state) => state.job);

  return (
    <Card className={css.box}>
      <div className={css.head}>
        <h3>
          <Icon of={Send} size={20} />
          Импорт пака по ссылке из Telegram
        </h3>
        {status && (
          <Badge tone={status.configured ? 'ready' : 'missing'}>
            {status.configured ? 'Серверный импорт готов' : 'Нужен токен @BotFather'}
          </Badge>
        )}
      </div>
      <p>
        Поддерживаются статичные (`.webp`), анимированные (`.tgs`) и видеостикеры (`.webm`) до {maxStickersPerPack} шт.
        в паке (большие паки делятся на части автоматически).
      </p>
      <ImportForm />
      {job && <JobBox job={job} />}
    </Card>
  );
}

function ImportForm() {
  const { store, startServerStickerImport, cancel } = useStudio().packImport;
  const { maxTitleLength } = useStickerLimits();
  // Without a selector this follows the whole store, which suits a form that uses most of it. The
  // token field appears when the user asks for it or when `configured` is exactly false; a status
  // that is still unknown shows the link instead.
  const { status, packInput, customName, isPublic, botToken, wantsOwnToken, starting, job } = useStore(store);
  const linkId = useId();
  const tokenId = useId();
  // TypeScript narrows `job` through this constant, which is why the label below can read
  // `job.current` without another check.
  const isRunning = job?.status === 'running';
  // Covers both phases: the request for the sticker list and the import itself. The text fields
  // are read-only during both, but the cancel button appears only in the second.
  const busy = starting || isRunning;
  // Used only when no job is running. A running job with 12 of 50 stickers done shows "Импорт: 12
  // из 50..." instead.
  const restingLabel = starting ? 'Получение списка стикеров...' : 'Импортировать из Telegram';

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Takes no arguments, because the fields have already written each change to the store.
    void startServerStickerImport();
  };

  return (
    <form className={css.form} onSubmit={submit}>
      <div>
        <FieldLabel htmlFor={linkId}>Ссылка на пак или короткое имя</FieldLabel>
        <TextField
          id={linkId}
          placeholder={EXAMPLE_PACK_LINK}
          autoComplete="off"
          data-qel-tg-pack-input="true"
          readOnly={busy}
          value={packInput}
          onChange={(text) => store.setState({ packInput: text })}
        />
      </div>
      <TextField
        placeholder="Своё название..."
        aria-label="Своё название"
        dir="auto"
        autoComplete="off"
        maxLength={maxTitleLength}
        readOnly={busy}
        value={customName}
        onChange={(text) => store.setState({ customName: text })}
      />
      <Switch
        label="Сделать пак публичным"
        checked={isPublic}
        onChange={(checked) => store.setState({ isPublic: checked })}
      />
      {wantsOwnToken || status?.configured === false ? (
        <div>
          <FieldLabel htmlFor={tokenId}>Одноразовый токен бота от @BotFather</FieldLabel>
          <TextField
            id={tokenId}
            type="password"
            // Keeps the browser from filling in the account's password.
            autoComplete="one-time-code"
            placeholder={EXAMPLE_BOT_TOKEN}
            data-qel-tg-token-input="true"
            readOnly={busy}
            value={botToken}
            onChange={(text) => store.setState({ botToken: text })}
          />
          <p className={css.hint}>Используется только для скачивания этого пака и не сохраняется на сервере.</p>
        </div>
      ) : (
        <Button look="plain" size="small" className={css.link} onClick={() => store.setState({ wantsOwnToken: true })}>
          Использовать свой токен @BotFather разово
        </Button>
      )}
      <div className={css.actions}>
        <Button
          type="submit"
          look="primary"
          icon={Send}
          data-qel-tg-import-btn="true"
          busy={busy}
          disabled={!packInput.trim()}
        >
          {isRunning ? `Импорт: ${job.current} из ${job.total}...` : restingLabel}
        </Button>
        {isRunning && <Button onClick={cancel}>Отмена</Button>}
      </div>
    </form>
  );
}

/**
 * With `current` 30 and `total` 120 the bar stands at 25 percent. A total of zero gives 0, since
 * the division would otherwise yield NaN. Skipped stickers are mentioned only when there are some.
 */
function JobBox({ job: { title, current, total, imported, skipped } }: { job: StickerImportJob }) {
  return (
    <div className={css.job} data-qel-tg-import-progress="true">
      <OneLine text={title} />
      <p>
        {current} / {total} (добавлено {imported}
        {skipped > 0 && `, пропущено ${skipped}`})
      </p>
      <ProgressBar label="Импорт стикеров" percent={total > 0 ? (current / total) * 100 : 0} />
    </div>
  );
}

function ImportOfFiles() {
  const { packImport, importStickerFilesManually } = useStudio();
  const { maxTitleLength } = useStickerLimits();
  // Kept apart from `customName`, so a name typed for the link import does not show up here.
  const name = useStore(packImport.store, (state) => state.manualName);
  // This card has no switch of its own: the one in the link form decides for both imports.
  const isPublic = useStore(packImport.store, (state) => state.isPublic);
  // Comes from the studio's shared state, not from the import store. Null means that nothing is in
  // progress, so a progress of zero would still count as busy.
  const busy = useStudioState(({ progress }) => progress !== null);

  return (
    <Card className={css.box}>
      <h3>
        <Icon of={Upload} size={20} />
        Загрузить скачанные файлы из Telegram вручную
      </h3>
      <p>
        Если вы уже скачали стикеры (`.tgs`, `.webm`, `.webp`, `.gif`, `.png`), выберите их сразу пачкой — мы
        автоматически создадим пак и сохраним анимацию.
      </p>
      <TextField
        placeholder="Название нового пака..."
        aria-label="Название нового пака"
        dir="auto"
        maxLength={maxTitleLength}
        value={name}
        onChange={(manualName) => packImport.store.setState({ manualName })}
      />
      <FileButton
        icon={ImagePlus}
        busy={busy}
        accept=".tgs,.webm,.webp,.gif,.png,.jpg,.jpeg,application/x-tgsticker,video/webm,image/*"
        onFiles={(files) => importStickerFilesManually(files, name, isPublic)}
      >
        Выбрать файлы (.tgs / .webm / .webp)
      </FileButton>
    </Card>
  );
}
