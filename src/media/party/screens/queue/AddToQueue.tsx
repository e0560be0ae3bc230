/*
 * Lets a user add media to the queue by link, from files or with a demo track, and shows the
 * progress of an upload. The link text and the busy flag live in the party store, so the form
 * writes each keystroke there and addLinkToPartyQueue is called without arguments. Files take
 * another path: a button opens the hidden picker, which hands the chosen files to
 * uploadFilesToParty. The progress strip then follows the store's upload record.
 */
import { Link, Music, Plus, Upload } from 'lucide-react';
import { type FormEvent, useRef } from 'react';
import { TextField } from '../../../../widgets/fields/TextField';
import { OneLine } from '../../../../widgets/format/OneLine';
import { Button } from '../../../../widgets/kit/Button';
import { FilePicker } from '../../../../widgets/kit/FilePicker';
import { Icon } from '../../../../widgets/kit/Icon';
import { ProgressBar } from '../../../../widgets/kit/ProgressBar';
import { GhostButton } from '../../../ui/GhostButton';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import css from './AddToQueue.module.css';

/**
 * The compact form shortens the labels and drops the demo track button; links and files work the
 * same in both arrangements.
 */
export function AddToQueue({ compact }: { compact: boolean }) {
  const link = useParty((state) => state.linkText);
  // While something is being added, both the link's submit button and the file button are
  // disabled, and the submit label turns into dots.
  const isBusy = useParty((state) => state.adding);
  const picker = useRef<HTMLInputElement>(null);
  // The icon alone has no text, which is why the button also carries an aria-label.
  const submitLabel = compact ? <Icon of={Plus} size={16} /> : 'Добавить';

  const addLink = (event: FormEvent) => {
    // Enter in the field and the submit button both arrive here. Without this call the browser
    // would submit the form and reload the page.
    event.preventDefault();
    void watchParty.addLinkToPartyQueue();
  };
  // The browser opens its file dialog only in answer to a user's action, so this has to run
  // directly in the click handler and not after waiting for something.
  const pickFiles = () => picker.current?.click();

  return (
    <>
      <form className={compact ? css.compact : css.wide} onSubmit={addLink}>
        <TextField
          className={css.field}
          value={link}
          onChange={(linkText) => watchParty.setView({ linkText })}
          inputMode="url"
          enterKeyHint="go"
          placeholder={compact ? 'Ссылка...' : 'Вставьте ссылку...'}
          aria-label="Ссылка на аудио или видео"
          data-qel-wp-url-input="true"
          prefix={<Icon of={Link} size={20} />}
          suffix={
            <Button
              type="submit"
              size="small"
              look={link.trim() ? 'primary' : 'plain'}
              title="Добавить"
              aria-label="Добавить"
              disabled={isBusy}
              data-qel-wp-url-submit="true"
            >
              {isBusy ? '...' : submitLabel}
            </Button>
          }
        />
        {compact ? (
          <Button disabled={isBusy} onClick={pickFiles}>
            Файл
          </Button>
        ) : (
          <>
            <GhostButton disabled={isBusy} onClick={pickFiles}>
              <Icon of={Upload} size={16} />
              Загрузить аудио/видео
            </GhostButton>
            <GhostButton data-qel-wp-add-demo="true" onClick={watchParty.addDemoTrackToParty}>
              <Icon of={Music} size={16} />
              Тестовый трек
            </GhostButton>
          </>
        )}
        <FilePicker ref={picker} accept="audio/*,video/*" multiple onFiles={watchParty.uploadFilesToParty} />
      </form>
      <UploadProgress />
    </>
  );
}

/**
 * Subscribes to the upload apart from the form, so a changing percentage redraws only this strip.
 */
function UploadProgress() {
  const upload = useParty((state) => state.upload);
  // The strip exists only as long as the store has an upload record, and goes away when that is
  // cleared.
  if (!upload) return null;
  return (
    <div className={css.upload} data-qel-wp-upload-progress="true">
      <p>
        <span>Загрузка: </span>
        <OneLine isFileName text={upload.fileName} />
        <span> ({upload.pct}%)</span>
      </p>
      <GhostButton onClick={watchParty.cancelUpload}>Отмена</GhostButton>
      <ProgressBar percent={upload.pct} label="Загрузка файла" />
    </div>
  );
}
