// Badges: what stands beside a person's name, whom they speak for, and that they are who they say.

/** The institution that somebody speaks for. */
export interface Organization {
  readonly name: string;
  /** `#` and six hexadecimal digits. */
  readonly color: string;
  readonly verified: boolean;
  readonly label: string;
  readonly verificationLabel: string;
}

export interface PersonBadges {
  readonly organization?: Organization;
  /** Their identity is confirmed, and their membership paid. */
  readonly verifiedMembership?: { readonly verified: boolean };
}
