/*
 * Fills the engine's queue from a typed link, chosen files or built-in demos. The link lives in a
 * store outside the component, so it is still there when the form is mounted again. While it isn't
 * empty, it holds the layout and counts as unsent work; handing it to the engine empties the store
 * and so ends both.
 */
import { FolderOpen, Link } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { FilePicker } from '../../widgets/kit/FilePicker';
import { Icon } from '../../widgets/kit/Icon';
import { Spinner } from '../../widgets/kit/Spinner';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import { useUnsentWork } from '../../widgets/overlays/useUnsentWork';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { typedLinkStore } from '../engine/sharedPlayerState';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { GhostButton } from '../ui/GhostButton';
import css from './AddMedia.module.css';

/**
 * The state is the bare string, so it is replaced as a whole: there are no fields to merge.
 */
const setLink = (link: string) => typedLinkStore.setState(link, true);

/** The three ways into the queue: a link, files, the demos. */
export function AddMedia({ engine, compact }: { engine: MediaPlayerEngine; compact: boolean }) {
  // While the queue is empty, the button for files is the prominent one; later it steps back.
  const isEmpty = useMediaPlayerEngine(engine, (state) => state.queue.length === 0);
  const link = useStore(typedLinkStore);
  const [isRecording, setIsRecording] = useState(false);
  // The visible button opens the file dialog by clicking this input.
  const picker = useRef<HTMLInputElement>(null);
  useLayoutLock(link !== '');
  useUnsentWork(link !== '');

  // Without preventDefault the browser would submit the form itself and load a page. A link of
  // spaces is ignored and stays in the field. Otherwise the engine gets it trimmed, and the field
  // is emptied without waiting for what comes of it.
  const addLink = (event: FormEvent) => {
    event.preventDefault();
    if (!link.trim()) return;
    engine.addUrl(link.trim());
    setLink('');
  };
  // The button is marked busy but not disabled, so a second click while the video is being made
  // still arrives and has to be turned away here. The flag also shows the spinner until the engine
  // is done.
  const addDemoVideo = async () => {
    if (isRecording) return;
    setIsRecording(true);
    await engine.loadDemoVideo();
    setIsRecording(false);
  };

  return (
    <>
      <form className={classes(css.form, !compact && css.wide)} onSubmit={addLink}>
        <TextField
          value={link}
          onChange={setLink}
          inputMode="url"
          enterKeyHint="go"
          placeholder="Вставьте ссылку..."
          aria-label="Ссылка на аудио или видео"
          data-qel-dev-player-url-input="true"
          prefix={<Icon of={Link} size={20} />}
          suffix={
            <Button
              type="submit"
              size="small"
              look={link.trim() ? 'primary' : 'plain'}
              data-qel-dev-player-url-submit="true"
            >
              Открыть
            </Button>
          }
        />
        <Button icon={FolderOpen} look={isEmpty ? 'primary' : 'raised'} onClick={() => picker.current?.click()}>
          Открыть файлы
        </Button>
        <FilePicker ref={picker} accept="audio/*,video/*" multiple onFiles={(files) => engine.addFiles(files)} />
      </form>
      <p className={css.demos}>
        Тест:
        <GhostButton data-qel-dev-player-load-demo="true" onClick={() => engine.loadDemoTracks()}>
          Демо-треки
        </GhostButton>
        <GhostButton data-qel-dev-player-load-demo-video="true" aria-busy={isRecording} onClick={addDemoVideo}>
          {isRecording && <Spinner size={16} tone="text" />}
          Демо-видео
        </GhostButton>
      </p>
    </>
  );
}
