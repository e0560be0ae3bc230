/*
 * Shows a fixed notice inviting the person to drop files; it has no props, state or drop handlers.
 */
import { Upload } from 'lucide-react';
import { Notice } from '../../widgets/kit/Notice';
import css from './DropOverlay.module.css';

export function DropOverlay() {
  return (
    <div className={css.overlay}>
      <Notice icon={Upload} title="Отпустите файлы для отправки">
        Файлы и фото будут добавлены в предпросмотр перед отправкой
      </Notice>
    </div>
  );
}
