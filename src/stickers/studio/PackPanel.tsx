/*
 * Shows one pack: on the side the controls that fit its ownership, and next to them its stickers
 * or a note that there are none. An own pack can be made public or private, shared by its code and
 * filled with files, while a foreign one can only be removed from the collection. Requests run
 * through useStudioAction, which supplies the busy flag and takes the failure text. Picked files
 * go either straight to the upload or into the queue of the background editor, and the upload
 * progress comes back through the studio's store.
 */
import { Check, Copy, Globe, Lock, Plus, WandSparkles } from 'lucide-react';
import type { StickerPack } from '../../../protocol/stickers';
import { Switch } from '../../widgets/fields/Switch';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { copyTextToClipboard } from '../../widgets/kit/copyText';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { FileButton } from './FileButton';
import css from './PackPanel.module.css';
import { StudioNote } from './StudioNote';
import { StudioStickerTile } from './StudioStickerTile';
import { useStudio, useStudioAction, useStudioState } from './studio';
import type { StudioUploadProgress } from './studioFrame';
import { useArmedDeletion } from './useArmedDeletion';

/** The selected pack: its controls, and its stickers. */
export function PackPanel({ pack }: { pack: StickerPack }) {
  const { compact } = useStudio();
  // One for the whole grid, so arming is tracked by a single sticker id that each tile compares
  // with its own.
  const deletion = useArmedDeletion();
  // Progress is kept once for the studio, so the pack id has to match. Without a running batch,
  // undefined is compared with the id and gives false.
  const isFilling = useStudioState(({ progress }) => progress?.packId === pack.id);

  const isEmpty = pack.stickers.length === 0;

  return (
    <section className={classes(css.panel, isEmpty && css.empty)} aria-label={pack.name}>
      <div className={css.side}>
        {pack.isOwned ? (
          <>
            <Sharing pack={pack} />
            <Adding packId={pack.id} />
          </>
        ) : (
          <Subscription pack={pack} />
        )}
      </div>
      {isEmpty ? (
        <StudioNote>
          {isFilling ? 'Стикеры загружаются и скоро появятся здесь.' : 'В этом паке пока нет стикеров.'}
          {pack.isOwned && !isFilling && ' Нажмите кнопку выше, чтобы добавить первый!'}
        </StudioNote>
      ) : (
        <ul className={classes(css.grid, !compact && css.wide)} aria-label="Стикеры пака">
          {pack.stickers.map((sticker) => (
            <StudioStickerTile key={sticker.id} sticker={sticker} isOwned={pack.isOwned} deletion={deletion} />
          ))}
        </ul>
      )}
    </section>
  );
}

function Subscription({ pack }: { pack: StickerPack }) {
  const { client } = useStudio();
  const { busy, attempt } = useStudioAction();
  const owner = pack.ownerUsername ? `@${pack.ownerUsername}` : pack.ownerDisplayName;
  const unsubscribe = () => attempt(() => client.unsubscribeStickerPack(pack.id), 'Не удалось убрать стикерпак');

  return (
    <>
      <h3>
        Чужой стикерпак{owner && ' от '}
        <bdi dir="auto">{owner}</bdi>
      </h3>
      <p>Доступен для отправки во всех ваших чатах</p>
      <Button look="danger" busy={busy} onClick={unsubscribe}>
        Убрать пак
      </Button>
    </>
  );
}

function Sharing({ pack }: { pack: StickerPack }) {
  const { client, clearError, showError } = useStudio();
  // The strict comparison turns a missing user or a missing flag into false.
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const { busy, attempt } = useStudioAction();
  const [isCopied, showCopied] = useBriefFlag();

  // Sends the opposite of the value on the screen: a pack with isPublic true is sent false. The
  // label and icon follow pack.isPublic, so they change only when a new pack object arrives.
  const toggleVisibility = () =>
    attempt(() => client.setStickerPackPublic(pack.id, !pack.isPublic), 'Не удалось изменить приватность стикерпака');
  const copyCode = async () => {
    // An error from an earlier attempt would otherwise stay beside the message that the copy
    // succeeded.
    clearError();
    // The code is simply the pack's id. The search for foreign packs looks a pack up by it when
    // the ordinary search finds nothing.
    if (await copyTextToClipboard(pack.id)) showCopied();
    else showError('Не удалось скопировать код пака');
  };

  return (
    <>
      {isDev && (
        <p>
          Код пака: <code>{pack.id}</code>
        </p>
      )}
      <div className={css.share}>
        <Button
          size="small"
          icon={pack.isPublic ? Globe : Lock}
          title={
            pack.isPublic ? 'Пак виден всем в разделе «Чужие паки»' : 'Приватный пак — доступен только вам и по коду'
          }
          busy={busy}
          onClick={toggleVisibility}
        >
          {pack.isPublic ? 'Публичный' : 'Приватный'}
        </Button>
        <Button size="small" icon={isCopied ? Check : Copy} onClick={copyCode}>
          {isCopied ? 'Код пака скопирован!' : 'Поделиться кодом'}
        </Button>
      </div>
    </>
  );
}

function Adding({ packId }: { packId: string }) {
  const { store, addStickersToPack, editing } = useStudio();
  // Kept in the studio's store because the manual queue reads the same flag when it starts, to
  // decide whether the editor cuts as it opens.
  const removeBg = useStudioState((state) => state.removeBg);
  // Not narrowed to this pack: a batch running for another pack also blocks both file buttons
  // here, and its progress shows on the first one.
  const progress = useStudioState((state) => state.progress);

  return (
    <>
      <Switch
        label="Убрать фон автоматически"
        hint="ИИ и умный контур вырезают фон при быстрой загрузке. Для ручной обрезки палочкой и ластиком нажмите «Вырезать фон вручную»"
        checked={removeBg}
        onChange={(checked) => store.setState({ removeBg: checked })}
      />
      <FileButton
        look="primary"
        icon={Plus}
        className={css.add}
        busy={progress !== null}
        accept="image/*,video/webm,.webm,.tgs,application/x-tgsticker"
        onFiles={(files) => addStickersToPack(packId, files)}
      >
        {progress ? (
          describeProgress(progress)
        ) : (
          <span>
            Добавить стикеры <small>(фото / GIF / WebM / TGS)</small>
          </span>
        )}
      </FileButton>
      <FileButton
        icon={WandSparkles}
        title="Открыть удобный редактор с волшебной палочкой, ластиком и восстановлением деталей"
        disabled={progress !== null}
        accept="image/png,image/jpeg,image/webp"
        inputMarker="data-qel-manual-bg-input"
        data-qel-open-manual-bg-picker="true"
        onFiles={(files) => editing.openManualBgQueue(packId, files)}
      >
        Вырезать фон вручную
      </FileButton>
    </>
  );
}

/**
 * With status "X", current 1 and total 2 this gives "X (1/2)". Without a status the sentence names
 * both numbers instead.
 */
function describeProgress({ current, total, status }: StudioUploadProgress): string {
  return status ? `${status} (${current}/${total})` : `Обработка ${current} из ${total}...`;
}
