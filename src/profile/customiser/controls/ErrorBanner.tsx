import { type ComponentProps, useEffect, useRef } from 'react';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';

interface ErrorBannerProps extends ComponentProps<'div'> {
  text: string;
  onRetry?: () => void;
}

/** Scrolls into view: the control that caused the error may stand far below it. */
export function ErrorBanner({ text, onRetry, ...attributes }: ErrorBannerProps) {
  const banner = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (text) banner.current?.scrollIntoView({ block: 'nearest' });
  }, [text]);

  return (
    <div {...attributes} ref={banner}>
      <ErrorLine onRetry={onRetry}>{text}</ErrorLine>
    </div>
  );
}
