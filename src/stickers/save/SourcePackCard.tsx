/*
 * Presents the pack a sticker came from, with a few sample stickers and one of three endings: a
 * note for the owner, a removal button for a subscriber, or an offer to add the pack. It holds no
 * state: the dialog passes in the pack and the flags, and a changed `isSubscribed` switches the
 * ending.
 */
import { Check, Plus } from 'lucide-react';
import type { StickerPack } from '../../../protocol/stickers';
import { OneLine } from '../../widgets/format/OneLine';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { PackSticker } from '../element/PackSticker';
import css from './SaveStickerModal.module.css';

/**
 * Limits the samples only; the count in the heading is that of the whole pack.
 */
const PREVIEW_COUNT = 6;

interface SourcePackCardProps {
  pack: StickerPack;
  /**
   * Also true while another control of the dialog is at work, when `busy` stays false.
   */
  disabled: boolean;
  /** The subscription is being changed. */
  busy: boolean;
  onSubscribe: () => void;
  onUnsubscribe: () => void;
}

/**
 * The rest, `button`, holds `disabled` and `busy`, which go to whichever button is shown.
 */
export function SourcePackCard({ pack, onSubscribe, onUnsubscribe, ...button }: SourcePackCardProps) {
  return (
    <section className={css.source}>
      <div>
        <p className={css.label}>Стикерпак из чата</p>
        <h3>
          <OneLine text={pack.name} />
        </h3>
        <p className={css.author}>
          <OneLine text={describeAuthor(pack)} />
          <span> • {pack.stickers.length} шт.</span>
        </p>
      </div>
      <div className={css.samples}>
        {pack.stickers.slice(0, PREVIEW_COUNT).map((sticker) => (
          <PackSticker key={sticker.id} sticker={sticker} alt="" className={css.sample} />
        ))}
      </div>
      {pack.isOwned ? (
        <p className={css.status}>Это ваш стикерпак</p>
      ) : pack.isSubscribed ? (
        <div className={css.status}>
          <Icon of={Check} size={16} />
          <span>Пак уже добавлен</span>
          <Button {...button} size="small" onClick={onUnsubscribe}>
            Убрать пак
          </Button>
        </div>
      ) : (
        <Button {...button} look="primary" icon={Plus} onClick={onSubscribe}>
          Добавить весь стикерпак
        </Button>
      )}
    </section>
  );
}

function describeAuthor({ ownerUsername, ownerDisplayName }: StickerPack): string {
  if (ownerUsername) return `Автор: @${ownerUsername}`;
  return ownerDisplayName ? `Автор: ${ownerDisplayName}` : 'Стикерпак пользователя';
}
