import { Button, type ButtonProps } from './Button';

/** The one main action of a screen. Callers set its width with `className`. */
export function PrimaryBtn(props: Omit<ButtonProps, 'look'>) {
  return <Button {...props} look="primary" />;
}
