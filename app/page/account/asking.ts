// How the forms of this folder reach the account endpoint: the page that hosts them hands it over.
import type {
  ActionRequest,
  ManageAction,
  ManageAnswer,
  SignInAction,
  SignInAnswer,
} from '../../shared/account/account-requests.ts';

type FieldsOf<Name extends SignInAction | ManageAction> = Omit<ActionRequest<Name>, 'action'>;

/** A refusal fails, with a German text for the user. */
export type AskSignIn = <Name extends SignInAction>(
  action: Name,
  fields: FieldsOf<Name>,
) => Promise<SignInAnswer<Name>>;
export type AskManage = <Name extends ManageAction>(
  action: Name,
  fields: FieldsOf<Name>,
) => Promise<ManageAnswer<Name>>;
