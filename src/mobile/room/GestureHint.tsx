/*
 * Shows a banner about swiping and holding a message until the person closes it. A flag in the
 * session's storage is read once on mount, and closing sets both the state and the flag.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import banner from '../../chat/ui/bars/Banner.module.css';
import { haptic } from '../../core/native/haptic';
import { flag, storedValue } from '../../core/tools/storedValue';
import { IconButton } from '../../widgets/kit/IconButton';
import { useSession } from '../../widgets/session/SessionProvider';
import css from './GestureHint.module.css';

/** Explains the gestures until it is dismissed on this device. */
export function GestureHint() {
  const { storage } = useSession().environment;
  const seen = storedValue({ storage, key: 'qel_m_chat_gesture_hint_seen', form: flag, otherwise: false });
  // `seen.load` is passed without calling it, so React runs it for the first render only and later
  // renders don't read the storage.
  const [isSeen, setSeen] = useState(seen.load);
  if (isSeen) return null;

  const hide = () => {
    haptic();
    // The state hides the banner now; the saved flag keeps it hidden at the next mount.
    setSeen(true);
    seen.save(true);
  };
  return (
    <div className={banner.banner} data-qel-m-gesture-hint="true">
      <span className={css.hint}>
        <span>Свайп по сообщению — ответить</span>
        <i>•</i>
        <span>Удержание — меню действий</span>
      </span>
      <IconButton icon={X} label="Скрыть подсказку" data-qel-m-gesture-hint-close="true" onClick={hide} />
    </div>
  );
}
