/*
 * Turns the name of a service into its panel, which OnDemand hands back as a component to render.
 */
import { lazyComponent } from '../widgets/kit/lazyComponent';
import { OnDemand } from '../widgets/kit/OnDemand';

/**
 * The keys are the values that `service` accepts. Dynamic imports keep the panels' code out of
 * this module's own.
 */
const panels = {
  aibot: lazyComponent(async () => (await import('../bots/developer/DevAiBotPanel')).default),
  yadisk: lazyComponent(async () => (await import('../settings/cloudDisk/DevYaDiskPanel')).default),
  telegram: lazyComponent(async () => (await import('../stickers/developer/DevTelegramPanel')).default),
};

/** A service of the server's, as its developers set it up. */
export function DeveloperService({ service }: { service: keyof typeof panels }) {
  return <OnDemand screen={panels[service]}>{(Panel) => <Panel />}</OnDemand>;
}
