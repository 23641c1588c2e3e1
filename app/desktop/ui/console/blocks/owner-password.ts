// The owner's password in a dialogue with switches: it is asked for only while one of them goes on.
//   const password = ownerPassword(['automatic'], settings, 'Inhaberpasswort · nur zum Aktivieren');
//   const dialog = openEdit(page, { fields: () => html`…${password.field()}`, submit: (data) => … password.typed(data) });
//   password.watch(dialog);
import { passwordField } from '../../../../page/kit/password-field.ts';
import type { Edit } from './dialogs.ts';

export function ownerPassword(switches: readonly string[], settings: object, label: string) {
  const isOn = (name: string) => (settings as Readonly<Record<string, unknown>>)[name] === true;
  let needed = false;
  return {
    field: () => passwordField({ name: 'password', label, autocomplete: 'current-password', hidden: !needed }),
    typed(data: FormData): { readonly password?: string } {
      const password = String(data.get('password') ?? '');
      return password ? { password } : {};
    },
    watch({ element, signal, redraw }: Pick<Edit, 'element' | 'signal' | 'redraw'>): void {
      const input = (name: string) => element.querySelector<HTMLInputElement>(`[name=${name}]`);
      element.addEventListener(
        'change',
        () => {
          needed = switches.some((name) => input(name)?.checked === true && !isOn(name));
          const password = input('password');
          if (!needed && password) password.value = '';
          redraw();
        },
        { signal },
      );
    },
  };
}
