import { ChartNoAxesColumn, File, Image } from 'lucide-react';
import { type ChangeEvent, useRef, useState } from 'react';
import type { Conversation } from '../../chat/conversation';
import { createPoll } from '../../chat/ui/composer/dialogs';
import { useFetched } from '../../chat/ui/composer/fetchedOnUse';
import { haptic } from '../../core/native/haptic';
import { Icon } from '../../widgets/kit/Icon';
import { Sheet } from '../../widgets/kit/Sheet';
import { SheetItem } from '../../widgets/kit/SheetItem';

interface AttachSheetProps {
  open: boolean;
  onClose: () => void;
  conversation: Conversation;
  hasPolls: boolean;
}

/** What else can be sent. The device's own windows and the poll's open when it has closed. */
export function AttachSheet({ open, onClose, conversation, hasPolls }: AttachSheetProps) {
  const { transfers, actions } = conversation;
  const photos = useRef<HTMLInputElement>(null);
  const files = useRef<HTMLInputElement>(null);
  const [isAsking, setAsking] = useState(false);
  const closePoll = () => setAsking(false);
  const CreatePollModal = useFetched(createPoll, isAsking, closePoll);

  const choose = (action: () => void) => () => {
    onClose();
    action();
  };
  const stage = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    if (currentTarget.files?.length) haptic();
    transfers.stage(currentTarget.files ?? []);
    // The same file can be chosen again.
    currentTarget.value = '';
  };

  return (
    <>
      <input ref={photos} type="file" accept="image/*,video/*" multiple hidden onChange={stage} />
      <input ref={files} type="file" multiple hidden onChange={stage} />
      <Sheet open={open} onClose={onClose} title="Прикрепить">
        <SheetItem
          icon={<Icon of={Image} size={20} />}
          label="Фото или видео"
          hint="Из галереи устройства"
          onClick={choose(() => photos.current?.click())}
        />
        <SheetItem
          icon={<Icon of={File} size={20} />}
          label="Файл или документ"
          hint="Любой формат до 5 ГБ"
          onClick={choose(() => files.current?.click())}
        />
        {hasPolls && (
          <SheetItem
            icon={<Icon of={ChartNoAxesColumn} size={20} />}
            label="Опрос"
            hint="Создать голосование в группе"
            onClick={choose(() => setAsking(true))}
          />
        )}
      </Sheet>
      {CreatePollModal && <CreatePollModal onClose={closePoll} onSubmit={actions.createPoll} />}
    </>
  );
}
