/*
 * Offers a sheet of things to attach and passes the choice on. Photos and files each go through a
 * hidden chooser that feeds the conversation's transfers, while the poll entry opens a dialog of
 * the conversation. The sheet holds no state of its own: the parent opens and closes it.
 */
import { ChartNoAxesColumn, File, Image } from 'lucide-react';
import { useRef } from 'react';
import type { Conversation } from '../../chat/conversation';
import { FileChooser } from '../../chat/ui/composer/FileChooser';
import { Icon } from '../../widgets/kit/Icon';
import { Sheet } from '../../widgets/panels/Sheet';
import { SheetItem } from '../../widgets/panels/SheetItem';

interface AttachSheetProps {
  open: boolean;
  onClose: () => void;
  conversation: Conversation;
  hasPolls: boolean;
}

/** Offers photos, files and polls. Choosing one closes the sheet and opens the file dialog or the poll's. */
export function AttachSheet({ open, onClose, conversation, hasPolls }: AttachSheetProps) {
  const { transfers, dialogs } = conversation;
  // The choosers are rendered beside the sheet and not inside it, so these refs do not depend on
  // the sheet's content staying mounted after it closes.
  const photos = useRef<HTMLInputElement>(null);
  const files = useRef<HTMLInputElement>(null);

  // Builds a click handler that closes the sheet first and then acts. The action runs within the
  // same click, which matters because browsers open a file dialog only in response to something
  // the person did.
  const choose = (action: () => void) => () => {
    onClose();
    action();
  };

  return (
    <>
      <FileChooser ref={photos} transfers={transfers} accept="image/*,video/*" />
      <FileChooser ref={files} transfers={transfers} />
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
            onClick={choose(dialogs.openPoll)}
          />
        )}
      </Sheet>
    </>
  );
}
