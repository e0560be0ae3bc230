/*
 * Lets the user search for sticker packs and add or remove them. The query, the results and the
 * busy marks live in the store of `discovery`, so the components here only select from it and call
 * its methods. Opening the tab calls `discovery.open()` in a layout effect, and whatever that
 * returns is handed to React as the cleanup. While a search runs, a note takes the place of the
 * results.
 */
import { Check, Plus, Search } from 'lucide-react';
import { type FormEvent, useLayoutEffect } from 'react';
import { useStore } from 'zustand';
import type { StickerPack } from '../../../protocol/stickers';
import { TextField } from '../../widgets/fields/TextField';
import { OneLine } from '../../widgets/format/OneLine';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { Tag } from '../../widgets/kit/Tag';
import { PackSticker } from '../element/PackSticker';
import css from './DiscoverTab.module.css';
import { StudioNote } from './StudioNote';
import { useStudio } from './studio';

const MAX_QUERY_LENGTH = 64;
/**
 * Caps the preview row only; the card still states the full number of stickers.
 */
const PREVIEWS = 6;

export function DiscoverTab() {
  const { discovery } = useStudio();
  // Each value is selected on its own, so a change elsewhere in the store, such as `busyId`, does
  // not render the whole tab again.
  const query = useStore(discovery.store, (state) => state.query);
  const searching = useStore(discovery.store, (state) => state.searching);

  // Before the first paint, which would otherwise say that nothing was found.
  useLayoutEffect(() => discovery.open(), [discovery]);

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    void discovery.searchDiscoverPacks();
  };

  return (
    <>
      <form onSubmit={submit}>
        <TextField
          placeholder="Поиск паков или код..."
          aria-label="Поиск паков или код"
          dir="auto"
          enterKeyHint="search"
          maxLength={MAX_QUERY_LENGTH}
          value={query}
          onChange={discovery.setQuery}
          prefix={<Icon of={Search} size={20} />}
          suffix={
            <Button type="submit" size="small" className={css.find} aria-label="Найти стикерпаки" busy={searching}>
              {!searching && 'Найти'}
            </Button>
          }
        />
      </form>
      {searching ? <StudioNote busy>Поиск стикерпаков...</StudioNote> : <Results />}
    </>
  );
}

/**
 * Shown only while no search runs, so an empty list here can be reported as nothing found.
 */
function Results() {
  const results = useStore(useStudio().discovery.store, (state) => state.results);
  if (results.length === 0) return <StudioNote>Стикерпаков по вашему запросу пока не найдено.</StudioNote>;
  return (
    <ul className={css.cards} aria-label="Найденные стикерпаки">
      {results.map((pack) => (
        <DiscoverPackCard key={pack.id} pack={pack} />
      ))}
    </ul>
  );
}

function DiscoverPackCard({ pack }: { pack: StickerPack }) {
  const { discovery } = useStudio();
  // The selector yields a boolean, so a card renders again only when its own state flips. When
  // `busyId` goes from "a" to "b", the cards of those two packs change and the others stay as they
  // are.
  const busy = useStore(discovery.store, ({ busyId }) => busyId === pack.id);
  // Falls from the username to the display name and then to a general word; an empty string is
  // passed over like a missing one.
  const owner = pack.ownerUsername ? `@${pack.ownerUsername}` : pack.ownerDisplayName || 'Автор';

  return (
    <li className={css.card}>
      <div className={css.about}>
        <h3>
          <OneLine text={pack.name} />
        </h3>
        <p>
          <OneLine text={owner} />
          <span> • {pack.stickers.length} стикеров</span>
        </p>
      </div>
      {pack.isOwned ? (
        <Tag>Ваш пак</Tag>
      ) : (
        <Button
          size="small"
          look={pack.isSubscribed ? 'raised' : 'primary'}
          icon={pack.isSubscribed ? Check : Plus}
          className={pack.isSubscribed ? css.added : undefined}
          title={pack.isSubscribed ? 'Нажмите, чтобы убрать пак' : undefined}
          busy={busy}
          onClick={() => discovery.toggleDiscoverSubscription(pack)}
        >
          {pack.isSubscribed ? 'Добавлен' : 'Добавить себе'}
        </Button>
      )}
      {pack.stickers.length > 0 && (
        <div className={css.previews}>
          {pack.stickers.slice(0, PREVIEWS).map((sticker) => (
            <span key={sticker.id}>
              <PackSticker sticker={sticker} alt="" autoPlay={false} playOnHover />
            </span>
          ))}
        </div>
      )}
    </li>
  );
}
