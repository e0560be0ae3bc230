/*
 * Renders the form that creates a pack, and the list of packs with the contents of the selected
 * one below it. The packs come from the client's store, while the typed name, the selected id and
 * the loading flag sit in the studio's store. A click on a row writes the selection there, and the
 * tab reads it back to choose which panel to show. The rows share one armed deletion, but each
 * tracks its own running request.
 */
import { Compass, Plus, RefreshCw, X } from 'lucide-react';
import type { FormEvent } from 'react';
import { useStore } from 'zustand';
import type { StickerPack } from '../../../protocol/stickers';
import { TextField } from '../../widgets/fields/TextField';
import { OneLine } from '../../widgets/format/OneLine';
import { Button } from '../../widgets/kit/Button';
import { Tag } from '../../widgets/kit/Tag';
import { DeleteButton } from './DeleteButton';
import css from './MyPacksTab.module.css';
import { PackPanel } from './PackPanel';
import { StudioNote } from './StudioNote';
import { useStickerLimits, useStudio, useStudioAction, useStudioState } from './studio';
import { type ArmedDeletion, useArmedDeletion } from './useArmedDeletion';

export function CreatePackForm() {
  const { client, store, createPack } = useStudio();
  const { maxTitleLength } = useStickerLimits();
  const name = useStudioState((state) => state.newPackName);
  // While the list is still missing, the comparison is undefined === 0 and gives false, so the
  // button turns primary only once an empty list has arrived.
  const hasNoPacks = useStore(client.store, ({ packs }) => packs?.length === 0);
  const creating = useStudioState((state) => state.creating);

  const create = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    void createPack();
  };

  return (
    <form className={css.create} onSubmit={create}>
      <TextField
        placeholder="Название нового пака..."
        aria-label="Название нового пака"
        dir="auto"
        maxLength={maxTitleLength}
        value={name}
        onChange={(newPackName) => store.setState({ newPackName })}
        suffix={
          <Button
            type="submit"
            size="small"
            look={hasNoPacks ? 'primary' : 'raised'}
            icon={Plus}
            busy={creating}
            disabled={!name.trim()}
          >
            Создать пак
          </Button>
        }
      />
    </form>
  );
}

export function MyPacksTab() {
  const { client, store, showTab, reloadStudioPacks } = useStudio();
  const packs = useStore(client.store, (state) => state.packs);
  const loading = useStudioState((state) => state.loading);
  const selectedId = useStudioState((state) => state.selectedPackId);
  const deletion = useArmedDeletion();
  // An id that is not in the list, such as that of a pack just deleted, falls back to the first
  // pack: with packs a and b and the id c, a is shown. The result is undefined both for a missing
  // list and for an empty one, which the checks below tell apart.
  const selected = packs?.find(({ id }) => id === selectedId) ?? packs?.[0];

  const retry = () => {
    // Set before the request, so that the spinner takes the place of the retry button and the old
    // error goes away.
    store.setState({ loading: true, error: '' });
    void reloadStudioPacks();
  };

  if (loading) return <StudioNote busy>Загрузка стикерпаков...</StudioNote>;
  // An empty array is truthy and passes on to the next check, so this branch means that no list is
  // there at all.
  if (!packs) {
    const again = (
      <Button icon={RefreshCw} onClick={retry}>
        Повторить
      </Button>
    );
    return <StudioNote action={again} />;
  }
  if (!selected) {
    const discover = (
      <Button look="plain" icon={Compass} onClick={() => showTab('discover')}>
        Или найдите чужие паки во вкладке «Чужие паки»
      </Button>
    );
    return (
      <StudioNote action={discover}>
        У вас пока нет стикерпаков. Введите название выше и нажмите «Создать пак».
      </StudioNote>
    );
  }
  // The panel is keyed by the pack's id, so choosing another pack mounts a fresh one and drops the
  // armed sticker deletion of the previous pack.
  return (
    <>
      <ul className={css.packs} aria-label="Стикерпаки">
        {packs.map((pack) => (
          <StudioPackRow key={pack.id} pack={pack} isSelected={pack === selected} deletion={deletion} />
        ))}
      </ul>
      <PackPanel key={selected.id} pack={selected} />
    </>
  );
}

interface StudioPackRowProps {
  pack: StickerPack;
  isSelected: boolean;
  deletion: ArmedDeletion;
}

function StudioPackRow({ pack, isSelected, deletion }: StudioPackRowProps) {
  const { client, selectPack } = useStudio();
  const { maxStickersPerPack } = useStickerLimits();
  const { busy, attempt } = useStudioAction();

  const select = () => {
    // Otherwise a row could stay armed after the user has turned to another pack.
    deletion.disarm();
    selectPack(pack.id);
  };
  // Handed to deletion.press with the pack's id, since deleting an own pack asks for confirmation.
  // Unsubscribing runs straight from the click.
  const deleteOwn = () => attempt(() => client.deleteStickerPack(pack.id), 'Не удалось удалить стикерпак');
  const unsubscribe = () => attempt(() => client.unsubscribeStickerPack(pack.id), 'Не удалось убрать стикерпак');

  return (
    <li className={isSelected ? css.selected : css.row}>
      <button type="button" className={css.name} aria-current={isSelected || undefined} onClick={select}>
        <OneLine text={pack.name} />
        {!pack.isOwned && <Tag>чужой</Tag>}
        <small>
          {pack.stickers.length}/{maxStickersPerPack}
        </small>
      </button>
      <DeleteButton
        icon={X}
        label={pack.isOwned ? 'Удалить пак' : 'Убрать чужой пак из коллекции'}
        armedLabel={deletion.armedId === pack.id ? 'Подтвердить удаление пака' : undefined}
        busy={busy}
        onClick={pack.isOwned ? () => deletion.press(pack.id, deleteOwn) : unsubscribe}
      />
    </li>
  );
}
