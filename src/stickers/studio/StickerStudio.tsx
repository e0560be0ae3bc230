/*
 * Lays out the sticker studio: a heading, the tab bar, messages, the chosen tab and the background
 * editor above them all. It joins the lasting studio of the session with a search and a layout
 * flag of its own, and passes the result down through a context. The tabs, banners and editor read
 * their state from the stores in it, so a tab can unmount without losing what is kept there.
 * Opening and closing the studio is tied to mounting by effects.
 */
import { ArrowLeft, Compass, Send, Sticker, X } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { useBackHandler } from '../../widgets/overlays/useBackHandler';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import { useSession } from '../../widgets/session/SessionProvider';
import { DiscoverTab } from './DiscoverTab';
import { createDiscovery } from './discovery';
import { ImportTab } from './ImportTab';
import { CreatePackForm, MyPacksTab } from './MyPacksTab';

import { QueuedEditor } from './QueuedEditor';
import css from './StickerStudio.module.css';
import { StudioContext, useStudio, useStudioState } from './studio';
import type { StudioTab } from './studioFrame';
import { studioOf } from './studioOf';

const TABS: Segment<StudioTab>[] = [
  { value: 'mine', label: 'Мои паки' },
  { value: 'telegram', label: 'Из Telegram', icon: Send },
  { value: 'discover', label: 'Чужие паки', icon: Compass },
];

const LEAD = 'Создавайте свои паки или добавляйте чужие в свою коллекцию';

interface StickerStudioProps {
  compact?: boolean;
  onBackToChat?: () => void;
}

export default function StickerStudio({ compact = false, onBackToChat }: StickerStudioProps) {
  const session = useSession();
  // The part from studioOf belongs to the session, while the search is created here and starts
  // empty again whenever the session or compact changes. The memo also keeps the object stable,
  // since a new one on each render would rerun the effects below.
  const studio = useMemo(() => {
    const lasting = studioOf(session);
    return { ...lasting, discovery: createDiscovery(lasting), compact };
  }, [session, compact]);
  // Read with useStore directly, because this component provides the context and so cannot read it
  // from above.
  const tab = useStore(studio.store, (state) => state.tab);
  // Selecting a boolean instead of the name spares the whole studio a render on each keystroke. A
  // name of spaces counts here, although the form's button stays disabled for it.
  const hasPackName = useStore(studio.store, (state) => state.newPackName !== '');

  // The arrow returns the result of open, which React then runs as the cleanup on unmount or
  // before a new studio is opened.
  useEffect(() => studio.open(), [studio]);
  useEffect(() => studio.packImport.open(), [studio]);
  // In the compact layout, going back from another tab leads to the first tab. On the first tab
  // the handler is off, so the way back belongs to the surrounding screen.
  useBackHandler(compact && tab !== 'mine', () => studio.showTab('mine'));
  useLayoutLock(hasPackName);

  // The editor stands outside the tab conditions, so switching tabs does not unmount it.
  return (
    <StudioContext value={studio}>
      <div className={classes(css.studio, compact && css.compact)}>
        {compact ? (
          // The screen around it has the title and the way back.
          <p className={css.lead}>{LEAD}</p>
        ) : (
          <header className={css.head}>
            <span className={css.icon}>
              <Icon of={Sticker} />
            </span>
            <div className={css.title}>
              <h2>Студия стикеров</h2>
              <p>{LEAD}</p>
            </div>
            {onBackToChat && (
              <Button look="plain" className={css.back} data-qel-back-to-chat="true" onClick={onBackToChat}>
                <EmojiIcon text="← " icon={ArrowLeft} />
                Вернуться в чат
              </Button>
            )}
          </header>
        )}
        <div className={css.bar}>
          <Segments
            kind="tabs"
            fit="free"
            label="Разделы студии"
            mark="data-qel-studio-tab"
            className={css.tabs}
            segments={TABS}
            value={tab}
            onChange={studio.showTab}
          />
          {tab === 'mine' && <CreatePackForm />}
        </div>
        <Banners />
        {tab === 'mine' && <MyPacksTab />}
        {tab === 'telegram' && <ImportTab />}
        {tab === 'discover' && <DiscoverTab />}
      </div>
      <QueuedEditor />
    </StudioContext>
  );
}

/** They stick to the top, so that they are seen from the end of a long pack too. */
function Banners() {
  const { store, clearError } = useStudio();
  const notice = useStudioState((state) => state.notice);
  const error = useStudioState((state) => state.error);
  // Empty strings mean that there is no message, and then not even the container is rendered.
  if (!notice && !error) return null;

  // Both messages can show at once. The status role lets a screen reader finish speaking, while
  // the alert role interrupts it.
  return (
    <div className={css.banners}>
      {notice && (
        <div role="status" className={css.notice}>
          <span>{notice}</span>
          <IconButton
            size="small"
            icon={X}
            label="Закрыть уведомление"
            onClick={() => store.setState({ notice: '' })}
          />
        </div>
      )}
      {error && (
        <div role="alert" className={css.error}>
          <span>{error}</span>
          <IconButton size="small" icon={X} label="Закрыть ошибку" title="Закрыть" onClick={clearError} />
        </div>
      )}
    </div>
  );
}
