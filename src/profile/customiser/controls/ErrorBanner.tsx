import { type ComponentProps, useEffect, useRef } from 'react';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';

/** Scrolls into view: the control that caused the error may stand far below it. */
export function ErrorBanner({ text, ...attributes }: ComponentProps<'div'> & { text: string }) {
  const banner = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (text) banner.current?.scrollIntoView({ block: 'nearest' });
  }, [text]);

  return (
    <div {...attributes} ref={banner}>
      <ErrorLine>{text}</ErrorLine>
    </div>
  );
}
