/*
 * Shows the safety number for another person's key and warns when that key has changed. Both
 * exported views get a KeyCheck from useKeyCheck, draw nothing while there is none, and share the
 * small parts below. They differ in where the key comes from and in whether the digits start
 * hidden. Accepting a changed key goes through the check itself, so the views keep no key state of
 * their own.
 */
import { Check, Copy, Eye, EyeOff, ShieldAlert, ShieldCheck } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import type { User } from '../../../protocol/records';
import type { KnownUser } from '../../people/completeUser';
import { type KeyCheck, useKeyCheck } from '../../people/useKeyCheck';
import { Button } from '../../widgets/kit/Button';
import { copyTextToClipboard } from '../../widgets/kit/copyText';
import { Icon } from '../../widgets/kit/Icon';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './SafetyNumber.module.css';

/**
 * The satisfies check makes a status without a text a compile error.
 */
const STATUS_TEXTS = {
  new: 'Новый ключ (TOFU)',
  trusted: 'Ключ подтверждён',
  changed: 'Ключ изменён',
} satisfies Record<KeyCheck['status'], string>;

/** In a direct chat's details. The digits wait for a click. */
export function SafetyNumberSection({ peer }: { peer: User }) {
  const check = useKeyCheck(peer.id, peer.publicKeyJwk);
  // Hidden again each time the section mounts. The copy button does not depend on it and works
  // while the digits are hidden.
  const [isCodeShown, setCodeShown] = useState(false);
  // Hooks must run in the same order on every render, so this return has to stay below them.
  if (!check) return null;

  return (
    <section className={css.safety} data-status={check.status} data-qel-dm-safety-section="true">
      <header>
        <Shield check={check} />
        <h3>Safety Number</h3>
        <span className={css.status}>{STATUS_TEXTS[check.status]}</span>
      </header>
      <div className={css.tools}>
        <Button
          look="plain"
          size="small"
          icon={isCodeShown ? EyeOff : Eye}
          aria-expanded={isCodeShown}
          onClick={() => setCodeShown(!isCodeShown)}
        >
          {isCodeShown ? 'Скрыть' : 'Показать код'}
        </Button>
        <CopyButton check={check} />
      </div>
      {isCodeShown && <DigitGroups check={check} />}
      <ChangedKeyAlert check={check}>Ключ шифрования собеседника изменился. Сверьте Safety Number.</ChangedKeyAlert>
    </section>
  );
}

/** In somebody's profile. */
export function SafetyNumberCard({ user }: { user: KnownUser }) {
  // The number must vouch for the key that the chat is encrypted with, whatever key came with the profile.
  // A server could list a second chat with this person, so the open one comes first.
  const chatKey = useSessionState(({ rooms, open }) => {
    // Several direct chats can name the same person. If rooms A and B both do and B is open, B's
    // key is taken; if neither is open, the first in the list supplies it, and without such a chat
    // the result is undefined.
    const chats = rooms.filter(({ type, dmPeer }) => type === 'dm' && dmPeer?.id === user.id);
    return (chats.find(({ id }) => id === open?.roomId) ?? chats[0])?.dmPeer?.publicKeyJwk;
  });
  // The key from the profile counts only when no chat supplies one.
  const check = useKeyCheck(user.id, chatKey || user.publicKeyJwk);
  if (!check) return null;

  return (
    <section className={css.safety} data-status={check.status} data-qel-safety-number-card="true">
      <header>
        <Shield check={check} />
        <h3>Шифрование (Safety Number)</h3>
        <CopyButton check={check} />
      </header>
      <DigitGroups check={check} />
      <ChangedKeyAlert check={check} data-qel-tofu-warning="true">
        Ключ шифрования @{user.username} изменился. Сверьте Safety Number перед подтверждением.
      </ChangedKeyAlert>
    </section>
  );
}

/**
 * A new key and a confirmed one get the same icon, so the icon alone does not tell them apart;
 * data-status on the section does.
 */
function Shield({ check }: { check: KeyCheck }) {
  return <Icon of={check.status === 'changed' ? ShieldAlert : ShieldCheck} size={20} className={css.shield} />;
}

function CopyButton({ check }: { check: KeyCheck }) {
  const [isCopied, showCopied] = useBriefFlag();
  const copy = async () => {
    // Copies the number as one string with its spaces, the same string that DigitGroups splits for
    // display.
    if (await copyTextToClipboard(check.safetyNumber)) showCopied();
  };
  return (
    <Button look="plain" size="small" icon={isCopied ? Check : Copy} onClick={copy}>
      {isCopied ? 'Скопировано' : 'Копировать'}
    </Button>
  );
}

/**
 * Each space starts a new item, so "12345 67890" gives two. The order of the groups is part of the
 * number, which is why the list is an ordered one.
 */
function DigitGroups({ check }: { check: KeyCheck }) {
  return (
    <ol className={css.digits} aria-label="Safety Number">
      {check.safetyNumber.split(' ').map((group, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two groups can be equal
        <li key={place}>{group}</li>
      ))}
    </ol>
  );
}

function ChangedKeyAlert({ check, children, ...attributes }: { check: KeyCheck } & ComponentProps<'div'>) {
  // The other statuses ask for no confirmation here.
  if (check.status !== 'changed') return null;
  // The extra attributes come first, so a caller can add a data attribute but cannot replace the
  // role or the class name.
  return (
    <div {...attributes} role="alert" className={css.alert}>
      <p>{children}</p>
      <Button size="small" busy={check.isAccepting} onClick={check.accept}>
        {check.isAccepting ? 'Подтверждение...' : 'Подтвердить ключ'}
      </Button>
    </div>
  );
}
