/** One way to pay a mall order. */
export interface PaymentMethod {
  key: string;
  name: string;
  desc: string;
  icon: string;
  checked?: boolean;
  disabled?: boolean;
  /** 1: paying from the balance asks for the pay password. */
  is_open_pay_password?: number;
  /** 0: no pay password has been set yet. */
  is_pay_password?: number;
}

export interface PaymentMethods {
  amount: number | string;
  list: PaymentMethod[];
}
