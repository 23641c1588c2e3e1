// Notices never make a sound of their own, and on Windows their click works even when the app has ended.
import { pathToFileURL } from 'node:url';
import type { Notice, System } from '../../../platform/system/system.ts';
import { escaped } from '../../shared/escaped.ts';
import { type NotificationTarget, notificationLink } from '../../shared/notices/notification-link.ts';

type Options = Pick<Notice, 'title' | 'body' | 'icon'>;

function toast({ title, body, icon }: Options, link: string): string {
  const image = icon ? `<image placement="appLogoOverride" src="${escaped(pathToFileURL(icon).href)}"/>` : '';
  const texts = [title, body].map((text) => `<text>${escaped(text)}</text>`).join('');
  const binding = `<binding template="ToastGeneric">${image}${texts}</binding>`;
  const launch = `activationType="protocol" launch="${escaped(link)}"`;
  return `<toast ${launch}><visual>${binding}</visual><audio silent="true"/></toast>`;
}

export function notificationOptions(
  options: Options,
  target: Partial<NotificationTarget>,
  platform: System['platform'],
): Options & Pick<Notice, 'silent' | 'toastXml'> {
  const link = platform === 'win32' ? notificationLink(target) : null;
  return { ...options, silent: true, ...(link ? { toastXml: toast(options, link) } : {}) };
}
