/*
 * Offers three ways to keep a sticker: subscribe to its source pack, copy it into an own pack, or
 * create a pack for it. All of them go through one `useAction`, so a single `busy` flag locks the
 * sheet and disables the controls, while `pressed` picks the spinner. Work that ends in a saved
 * sticker or pack runs through `keep`, which reports the name and then closes; unsubscribing uses
 * `run` alone and leaves the dialog open. The pack list and the source pack load separately, and
 * the form for a new pack is there from the start.
 */
import { Check, Plus, Sticker } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import type { StickerPack } from '../../../protocol/stickers';
import { extractStickerPackId } from '../../core/session/stickerMessage';
import { TextField } from '../../widgets/fields/TextField';
import { OneLine } from '../../widgets/format/OneLine';
import { Button, type ButtonProps } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Spinner } from '../../widgets/kit/Spinner';
import { useAction } from '../../widgets/notices/useAction';
import { type Kept, useKeptState } from '../../widgets/overlays/keptState';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import { useUnsentWork } from '../../widgets/overlays/useUnsentWork';
import { Sheet } from '../../widgets/panels/Sheet';
import { useSession } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';
import { usePackList } from '../client/usePackList';
import { StickerMedia } from '../element/StickerMedia';
import css from './SaveStickerModal.module.css';
import { SourcePackCard } from './SourcePackCard';
import { createPackAndSaveSticker, downloadSeenSticker, type SeenSticker } from './seenSticker';
import { useSourcePack } from './useSourcePack';

/**
 * Serves both as the suggested value for users without own packs and as the placeholder for the
 * others.
 */
const FIRST_PACK_NAME = 'Избранные стикеры';
const MAX_NAME_LENGTH = 40;

interface SaveStickerModalProps extends SeenSticker {
  /** By default the one in the file's name. */
  packId?: string;
  /** For whoever wants a typed name back that was interrupted by another screen. */
  keptName?: Kept<string>;
  onClose: () => void;
  /** Called just before `onClose`, and also when the dialog is gone already. */
  onSaved?: (packName: string) => void;
}

/** Keeps a sticker from a chat: with its whole pack, in one of the user's packs, or in a new one. */
export function SaveStickerModal({ packId, keptName, onClose, onSaved, ...seen }: SaveStickerModalProps) {
  const stickers = stickersOf(useSession());
  const list = usePackList(stickers);
  // Subscribed packs are in the list too, but a sticker can be copied only into an owned one.
  const ownPacks = list.packs.filter(({ isOwned }) => isOwned);
  // With `||` an empty `packId` also falls back to the id in the file name.
  const source = useSourcePack(stickers, packId || extractStickerPackId(seen.fileName));
  const { busy, error, attempt } = useAction('inline');
  /** Whose spinner turns: "source", "new", or the id of an own pack. */
  const [pressed, setPressed] = useState('');
  // Null means that the field was never touched, which differs from an empty string: a name the
  // user has cleared stays cleared instead of turning back into the suggestion.
  const [typedName, setTypedName] = useKeptState<string | null>(keptName, null);
  // The suggestion waits until the list is known, or it would flash up for users who do have
  // packs. With zero own packs and nothing typed the name is `FIRST_PACK_NAME`; with two own packs
  // it is empty.
  const name = typedName ?? (list.isKnown && ownPacks.length === 0 ? FIRST_PACK_NAME : '');
  const nameId = useId();
  // The dialog of the other layout would offer the same again.
  useLayoutLock(busy);
  useUnsentWork(busy);

  // Marks the control before its work starts, so the spinner turns in the right place from the
  // beginning. The result of `attempt` is passed on, which `keep` relies on.
  const run = (control: string, fallback: string, work: () => Promise<void>) =>
    attempt(() => {
      setPressed(control);
      return work();
    }, fallback);
  /** The work answers with the name of the pack. If the dialog is gone by then, `onClose` would close another one. */
  const keep = async (control: string, fallback: string, work: () => Promise<string>) => {
    // `onSaved` is part of the attempted work and so is called even after the dialog has gone,
    // whereas `onClose` depends on what `attempt` returns.
    if (await run(control, fallback, async () => onSaved?.(await work()))) onClose();
  };
  // `pressed` is not cleared after the work, hence the check of `busy`. While a copy into pack "a"
  // runs, `stateOf('a')` is disabled and busy, and `stateOf('new')` is disabled without a spinner.
  const stateOf = (control: string) => ({ disabled: busy, busy: busy && pressed === control });

  // The name in the server's answer takes precedence; an empty one gives way to the name already
  // shown.
  const subscribe = (pack: StickerPack) =>
    keep(
      'source',
      'Не удалось добавить стикерпак',
      async () => (await stickers.subscribeStickerPack(pack.id)).name || pack.name,
    );
  const unsubscribe = (pack: StickerPack) =>
    run('source', 'Не удалось убрать стикерпак', async () => {
      await stickers.unsubscribeStickerPack(pack.id);
      // Reached only when the request succeeded. After a failure the card goes on showing the pack
      // as added.
      source.markUnsubscribed();
    });
  const copyInto = (pack: StickerPack) =>
    keep(pack.id, 'Не удалось сохранить стикер', async () => {
      // The argument is awaited first, so a file that cannot be read fails before the upload
      // begins.
      await stickers.uploadStickerToPack(pack.id, await downloadSeenSticker(seen), true);
      return pack.name;
    });
  const create = (event: FormEvent) => {
    event.preventDefault();
    // A name of spaces alone counts as empty, the same test that disables the submit button.
    if (!name.trim()) return;
    // The suggested name would leave the field as soon as the new pack is listed.
    setTypedName(name);
    void keep(
      'new',
      'Не удалось создать пак и сохранить стикер',
      async () => (await createPackAndSaveSticker(stickers, name.trim(), seen)).name,
    );
  };

  // A constant keeps its narrowed type inside the callbacks below, where `source.pack` could be
  // null again for TypeScript.
  const sourcePack = source.pack;
  return (
    <Sheet open title="Добавить в мои стикеры" icon={Sticker} locked={busy} className={css.dialog} onClose={onClose}>
      <div className={css.parts}>
        {source.isLoading && <Waiting text="Проверяем стикерпак из чата..." />}
        {sourcePack && sourcePack.stickers.length > 0 && (
          <SourcePackCard
            {...stateOf('source')}
            pack={sourcePack}
            onSubscribe={() => subscribe(sourcePack)}
            onUnsubscribe={() => unsubscribe(sourcePack)}
          />
        )}
        <div className={css.single}>
          <div className={css.checkerboard}>
            <StickerMedia src={seen.stickerUrl} mimeType={seen.fileMime} fileName={seen.fileName} />
          </div>
          <p>Сохранить этот отдельный стикер в свой собственный пак для быстрого доступа в чатах.</p>
        </div>
        {error && (
          <div ref={reveal}>
            <ErrorLine>{error}</ErrorLine>
          </div>
        )}
        {list.isLoading && <Waiting text="Загрузка ваших паков..." />}
        {ownPacks.length > 0 && (
          <section>
            <h3 className={css.label}>Добавить в один из ваших паков:</h3>
            <ul className={css.packs}>
              {ownPacks.map((pack) => (
                <SaveTargetPackRow key={pack.id} {...stateOf(pack.id)} pack={pack} onClick={() => copyInto(pack)} />
              ))}
            </ul>
          </section>
        )}
        <form className={css.form} onSubmit={create}>
          <label htmlFor={nameId} className={css.label}>
            Или создайте новый свой пак:
          </label>
          <TextField
            id={nameId}
            dir="auto"
            value={name}
            placeholder={FIRST_PACK_NAME}
            maxLength={MAX_NAME_LENGTH}
            readOnly={busy}
            onChange={setTypedName}
          />
          <Button {...stateOf('new')} type="submit" icon={Check} disabled={busy || !name.trim()}>
            Создать и добавить
          </Button>
        </form>
      </div>
    </Sheet>
  );
}

/**
 * The buttons of all rows read the same, so each is described by the element with its pack's name
 * and sticker count.
 */
function SaveTargetPackRow({ pack, ...button }: ButtonProps & { pack: StickerPack }) {
  const nameId = useId();
  return (
    <li>
      <div id={nameId}>
        <OneLine text={pack.name} />
        <small>Стикеров: {pack.stickers.length}</small>
      </div>
      <Button {...button} size="small" icon={Plus} aria-describedby={nameId}>
        Добавить
      </Button>
    </li>
  );
}

function Waiting({ text }: { text: string }) {
  return (
    <p role="status" className={css.waiting}>
      <Spinner size={16} />
      {text}
    </p>
  );
}

/** In a low window the error may appear outside the scrolled view. */
function reveal(element: HTMLElement | null): void {
  // React passes null when the element leaves. The function lives outside the component, so its
  // identity is stable and React calls it when the error block appears, not on every render.
  element?.scrollIntoView({ block: 'nearest' });
}
