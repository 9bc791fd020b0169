// SETTING(name, string, position, width, kind): every setting of an installation, grouped by purpose.
// The string '+' stands for a place of its own in the file: names of printers, folders, and all that found no
// room in the strings.
// clang-format off

// The whole program
SETTING(date_format, 'm', 31, 1, Option) // 0 ROC year with ".", 1 month/day/year, 2 year/month/day, 3 day/month/year
SETTING(ui_english, '0', 97, 1, Mark) // '!' = English texts
SETTING(sys_qty_decimals, 'm', 250, 1, Number) // 0 to 3
SETTING(sys_price_decimals, 'm', 251, 1, Number) // 0 to 2
SETTING(sys_amount_decimals, 'm', 252, 1, Number) // 0 to 2
SETTING(sys_home_currency, '5', 18, 3, Text) // empty = NTD
SETTING(sys_custom_feature, 'm', 399, 1, Mark) // '!' = choosing a combination item opens the combination window
SETTING(sys_version_reindex, 'm', 105, 1, Option) // 0 = a new program version asks for the structure upgrade
SETTING(sys_close_all_on_exit, 'm', 39, 1, Option) // no effect: everything is closed at the end
SETTING(sys_show_settings_changes, 'm', 107, 1, Mark) // '!' = the settings check always answers
SETTING(log_change_log, 'm', 104, 1, Option)
SETTING(rights_check, 'm', 40, 1, Option) // 1 = windows take the rights of who is signed in
SETTING(rights_enabled, '6', 142, 1, Option) // 1 = rights by function; switches rights_check on at every start
SETTING(kbd_onscreen_program, '0', 91, 1, Option) // 0 osk, 1 tabtip, 2 own program
SETTING(kbd_ime_switch, '0', 129, 1, Mark) // '!' = fields switch the keyboard layout
SETTING(kbd_keypad_key1, '2', 224, 5, Number) // amounts on the add keys of the price keypad; 0 = the built-in ones
SETTING(kbd_keypad_key2, '2', 229, 5, Number)
SETTING(kbd_keypad_key3, '2', 234, 5, Number)
SETTING(kbd_keypad_key4, '2', 239, 5, Number)
SETTING(kbd_keypad_key5, '2', 244, 5, Number)
SETTING(kbd_keypad_key6, '2', 249, 5, Number)

// Windows and grids
SETTING(ui_status_bar, 'm', 38, 1, Option)
SETTING(ui_hide_browse_button, 'm', 29, 1, Mark)
SETTING(ui_hide_adjust_buttons, 'm', 111, 1, Option)
SETTING(ui_no_continue_after_save, 'm', 113, 1, Option) // 1 = a save doesn't ask "是否繼續"
SETTING(ui_upper_case_codes, 'm', 80, 1, Option)
SETTING(ui_null_display_blank, 'm', 62, 1, Option) // no effect: what has no value always shows as blank
SETTING(ui_grid_keep_line_no, 'm', 26, 1, Option) // 0 = the lines left after a delete are numbered anew
SETTING(ui_range_exact_minmax, 'm', 61, 1, Option)
SETTING(ui_phrase_lookup_mode, 'm', 106, 1, Option) // 1 at every start
SETTING(ui_photo_stretch, 'm', 287, 1, Option) // 0 = pictures keep their proportions

// Document numbers. Modes: 0 serial, 1 typed, 2 day and serial, 3 month and serial
SETTING(num_sales_mode, '2', 119, 1, Option)
SETTING(num_sales_prefix, '2', 120, 1, Option)
SETTING(num_inv_roll_mode, '2', 123, 1, Option) // 0 or 1
SETTING(num_inv_roll_prefix, '2', 124, 1, Option)
SETTING(num_pur_mode, '5', 21, 1, Option)
SETTING(num_pur_prefix, '5', 22, 1, Option)
SETTING(num_count_mode, '5', 24, 1, Option) // 0 or 1
SETTING(num_count_prefix, '5', 25, 1, Option)
SETTING(num_call_mode, '5', 11, 1, Option)
SETTING(num_call_prefix, '5', 12, 1, Option)
SETTING(num_points_mode, '5', 340, 1, Option) // 0 or 1
SETTING(num_points_prefix, '5', 341, 1, Option)
SETTING(num_prepay_mode, '5', 366, 1, Option) // 0 serial, 1 typed, 2 num_prepay_code and serial
SETTING(num_prepay_prefix, '5', 367, 1, Option)
SETTING(num_prepay_code, '5', 368, 2, Option)

// Tax
SETTING(tax_default_kind, '2', 82, 1, Option) // 0 added (三聯), 1 included (二聯), 2 zero-rated (零稅)
SETTING(tax_rate, '2', 83, 4, Number) // percent
SETTING(tax_per_item, '6', 41, 1, Option) // 1 = by the tax marks of the goods
SETTING(tax_included_show_tax, '2', 216, 1, Option) // 1 = a sale with tax included may list net amount and tax
SETTING(tax_backcalc_decimals, '6', 229, 1, Number) // 0 to 4
SETTING(tax_use_sale_rate, 'a', 108, 1, Mark) // no effect: a sale always bears its own rate

// Prices
SETTING(price_default_mode, '6', 32, 1, Option) // 0 list price, 1 dealer level, 2 discount of the goods, 3 discount of the customer
SETTING(price_dealer_levels, 'm', 274, 1, Option) // 0 = customers have no dealer level
SETTING(price_level1_name, '2', 188, 2, Text)
SETTING(price_level2_name, '2', 190, 2, Text)
SETTING(price_level3_name, '2', 192, 2, Text)
SETTING(price_level4_name, '2', 194, 2, Text)
SETTING(price_level5_name, '2', 196, 2, Text)
SETTING(price_second_item, '7', 141, 1, Option)
SETTING(price_second_goods, '7', 142, 10, Text) // goods code of the discount on the second item

// Sales screen
SETTING(pos_default_store, '6', 2, 10, Text) // warehouse of a new sale
SETTING(ctm_walkin_code, '6', 42, 10, Text) // customer of a new sale
SETTING(pos_discount_goods, '6', 12, 20, Text) // goods code of a discount on the whole sale
SETTING(pos_discount_goods_tax_free, '2', 315, 20, Text) // its tax-free part; empty = pos_discount_goods
SETTING(pos_discount_goods_zero_rated, '+', 0, 20, Text)
SETTING(pos_discount_goods_taxable, '2', 355, 20, Text)
SETTING(pos_tile_show_price, '6', 1, 1, Option)
SETTING(pos_catalogue_24, '2', 254, 1, Option) // 0 = 18, 1 = 24 goods on a page
SETTING(pos_qty_window, '6', 33, 1, Option)
SETTING(pos_qty_window_mode, '6', 391, 1, Option) // 0 panel, 1 window
SETTING(pos_accumulate_same, '6', 34, 1, Option)
SETTING(pos_line_remark, '6', 153, 1, Option)
SETTING(pos_quick_input, '6', 154, 1, Option) // 0 off, 1 on, 2 opened with every sale
SETTING(pos_quick_goods, '6', 155, 20, Text)
SETTING(pos_plu_bar, '6', 38, 1, Option) // 0 = shown
SETTING(pos_key_captions, '6', 39, 1, Option) // 0 = shown
SETTING(pos_f7_f8_captions, '7', 301, 1, Option) // 0 = shown
SETTING(pos_f11_carrier, 'a', 111, 1, Option) // 1 = F11 is the invoice carrier
SETTING(pos_f12_points, '7', 85, 1, Option) // these two have no effect: F12 is always the second other payment
SETTING(pos_f12_points2, 'a', 138, 1, Option)
SETTING(pos_call_number, 'a', 116, 1, Option)
SETTING(pos_cost_basis, '6', 40, 1, Option) // 0 moving average, 1 standard cost
SETTING(pos_service_charge, '2', 87, 1, Option)
SETTING(pos_service_charge_pct, '2', 88, 4, Number)
SETTING(pos_service_charge_rounding, '2', 92, 1, Option) // 0 cut, 1 to the nearest, 2 up
SETTING(pos_service_charge_goods, '2', 198, 10, Text)
SETTING(pos_slip_service_charge, '6', 37, 1, Option)
SETTING(staff_verify_password, '2', 125, 1, Option) // 0 account, 1 account and password; also at the time clock
SETTING(ctm_check_expiry, '6', 389, 1, Option)
SETTING(ctm_check_taxid, '6', 390, 1, Option)
SETTING(ctm_cloud_history, '6', 392, 1, Option)
SETTING(ctm_history_source, '6', 393, 1, Option) // 0 this shop, 1 head office
SETTING(ctm_cloud_days, '6', 394, 3, Number)

// Checkout
SETTING(pos_invoice_default, '6', 35, 1, Option) // 0 print, 1 don't
SETTING(pos_noinvoice_tax, '6', 36, 1, Option) // tax of a sale without invoice: 0 zero-rated, 1 as set
SETTING(pos_other_pay1_name, '2', 103, 8, Text) // empty = the built-in name
SETTING(pos_other_pay2_name, '2', 111, 8, Text)
SETTING(pos_other_pay3_name, '2', 132, 8, Text)
SETTING(pos_pay_off_enabled, '2', 385, 1, Mark) // '!' = the kinds below that are 1 are refused
SETTING(pos_pay_off_cash, '2', 376, 1, Option)
SETTING(pos_pay_off_allowance, '2', 377, 1, Option)
SETTING(pos_pay_off_voucher, '2', 378, 1, Option)
SETTING(pos_pay_off_prepaid_card, '2', 379, 1, Option)
SETTING(pos_pay_off_card, '2', 380, 1, Option)
SETTING(pos_pay_off_other1, '2', 381, 1, Option)
SETTING(pos_pay_off_other2, '2', 382, 1, Option)
SETTING(pos_pay_off_other3, '2', 383, 1, Option)
SETTING(pos_pay_off_charge, '2', 384, 1, Option)

// Paper invoices
SETTING(inv_current_roll, '2', 93, 10, Text) // key of the invoice book in use
SETTING(inv_shared_track, '2', 375, 1, Option) // 0 = three-part and two-part invoices have their own numbers, 1 = both take the two-part ones
SETTING(inv_total_goods, '6', 353, 20, Text) // goods code of a single line in place of all goods
SETTING(inv_printer_two_part, 'm', 253, 1, Option)
SETTING(inv_printer_three_part, 'm', 256, 1, Option)
SETTING(inv_printer_model, 'm', 388, 1, Option) // 0 RPU420, 1 WP520/560, 2 TP-7688
SETTING(inv_printer_port, 'm', 254, 2, Number)
SETTING(inv_printer_name, '+', 0, 200, Text)
SETTING(inv_printer_check, '2', 130, 1, Option) // 1 = the checkout asks the printer first
SETTING(inv_printer_check_code, '2', 127, 3, Number) // status byte of a ready printer; 0 = 22
SETTING(inv_std_connection, '2', 219, 1, Option) // three-part form: 0 printer, 1 serial port
SETTING(inv_lines_per_page, '2', 217, 2, Number)
SETTING(inv_print_store_info, '2', 131, 1, Option)
SETTING(inv_two_part_ctm_name, '6', 373, 1, Option)
SETTING(inv_two_part_amount, '6', 387, 1, Option)
SETTING(inv_two_part_print_tax_free, '2', 215, 1, Option)
SETTING(inv_two_part_custom_suffix, '2', 208, 1, Option) // 1 = lines end with the marks below
SETTING(inv_suffix_taxable, '+', 0, 2, Text)
SETTING(inv_suffix_tax_free, '2', 211, 2, Text)
SETTING(inv_suffix_zero_rated, '2', 213, 2, Text)
SETTING(inv_tri_layout, '6', 143, 1, Option) // 0 built in, 1 with the widths below; the script udf_recppr3 reads all five
SETTING(inv_tri_name_width, '6', 144, 2, Number)
SETTING(inv_tri_qty_width, '6', 146, 2, Number)
SETTING(inv_tri_price_width, '6', 148, 2, Number)
SETTING(inv_tri_amount_width, '6', 150, 2, Number)

// E-invoices
SETTING(einv_enabled, '6', 175, 1, Option)
SETTING(einv_print_format, '6', 176, 1, Option) // 0 on the invoice printers, 1 with QR codes on einv_printer
SETTING(einv_printer, '+', 0, 200, Text)
SETTING(einv_printer_model, '6', 352, 1, Option) // 0 standard, 1 own
SETTING(einv_print_details, '6', 227, 1, Option)
SETTING(einv_upload_enabled, '6', 230, 1, Option)
SETTING(einv_upload_channel, '6', 231, 1, Option) // 0 the tax authority's platform, 1 another one
SETTING(einv_platform_url, '+', 0, 50, Text)
SETTING(einv_issue_export_path, '+', 0, 200, Text)
SETTING(einv_void_export_path, '+', 0, 200, Text)
SETTING(einv_blank_export_path, '+', 0, 200, Text)
SETTING(einv_skip_same_day_void, '6', 388, 1, Option)
SETTING(einv_roll_fetch, 'a', 270, 1, Option) // 1 = invoice numbers can be fetched online
SETTING(einv_roll_fetch_url, 'a', 272, 50, Text)

// Receipts and other printing
SETTING(prt_receipt1_enabled, 'm', 303, 1, Option)
SETTING(prt_receipt1_name, '+', 0, 200, Text)
SETTING(prt_receipt1_port, 'm', 389, 2, Number) // 0 = through the printer's name
SETTING(prt_receipt1_copies, '2', 180, 2, Number)
SETTING(prt_receipt1_small, '2', 220, 1, Option)
SETTING(prt_receipt2_enabled, 'm', 344, 1, Option)
SETTING(prt_receipt2_name, '+', 0, 200, Text)
SETTING(prt_receipt2_port, 'm', 391, 2, Number)
SETTING(prt_receipt2_copies, '2', 182, 2, Number)
SETTING(prt_receipt2_small, '2', 221, 1, Option)
SETTING(prt_receipt3_enabled, 'm', 385, 1, Option)
SETTING(prt_receipt3_name, '+', 0, 200, Text)
SETTING(prt_receipt3_port, 'm', 393, 2, Number)
SETTING(prt_receipt3_copies, '2', 184, 2, Number)
SETTING(prt_receipt3_small, '2', 222, 1, Option)
SETTING(prt_receipt4_enabled, 'm', 386, 1, Option)
SETTING(prt_receipt4_name, '+', 0, 200, Text)
SETTING(prt_receipt4_port, 'm', 395, 2, Number)
SETTING(prt_receipt4_copies, '2', 186, 2, Number)
SETTING(prt_receipt4_small, '2', 223, 1, Option)
SETTING(prt_receipt_merge_lines, '2', 386, 1, Option) // 0 = lines of the same goods and price become one
SETTING(prt_slip_format, '6', 152, 1, Option) // 0 built in, 1 the layout rpoutfmtgm
SETTING(prt_ask_page_range, 'm', 78, 1, Option)
SETTING(prt_page_setup_dialog, 'm', 85, 1, Option)
SETTING(prt_select_by_list, 'm', 60, 1, Option) // 0 = the printer dialog
SETTING(prt_copy_paper_to_report, 'm', 92, 1, Option)
SETTING(label_printer_enabled, '2', 41, 1, Option) // labels of ordered items
SETTING(label_printer_name, '+', 0, 200, Text)

// Barcode labels
SETTING(label_barcode_source, '3', 134, 1, Option) // 0 goods code, 1 barcode
SETTING(label_print_service, '3', 135, 1, Option) // 0 barcode font, 1 LabelView, 2 SATO, 3 Argox, 4 Godex, 5 CSV, 6 TSC, 7 Brother, 8 Wincode
SETTING(label_barcode_printer_name, '+', 0, 200, Text)
SETTING(label_format, '3', 146, 1, Option) // 0 = 38 x 18 mm, 1 = 60 x 30 mm
SETTING(label_barcode_len, '3', 136, 2, Number)
SETTING(label_name_len, '3', 138, 2, Number)
SETTING(label_price_len, '3', 140, 2, Number)
SETTING(label_spec_len, '3', 142, 2, Number)
SETTING(label_type_len, '3', 144, 2, Number)

// Cash drawer, customer display, second screen, scale, caller ID
SETTING(drawer_enabled, 'm', 297, 1, Option)
SETTING(drawer_port, 'm', 298, 2, Number)
SETTING(drawer_via_printer, 'm', 397, 1, Option) // 1 = opened through receipt printer 1
SETTING(drawer_open_on_receipt, 'm', 398, 1, Option)
SETTING(drawer_on_einv_printer, '6', 228, 1, Option)
SETTING(disp_allowed, '5', 124, 1, Option)
SETTING(disp_enabled, 'm', 300, 1, Option)
SETTING(disp_port, 'm', 301, 2, Number)
SETTING(disp_model, 'm', 387, 1, Option) // 0 WD-304, 1 WD-2030, 2 DISP8
SETTING(disp_disp8_content, '0', 171, 1, Option) // 0 unit price, 1 and 2 total
SETTING(disp_welcome_text, '+', 0, 30, Text)
SETTING(scr2_enabled, '6', 84, 1, Option)
SETTING(scr2_in_use, '6', 85, 1, Option) // 0 = yes
SETTING(scr2_width, '6', 86, 5, Number) // pixels. This and the next six are kept for the second screen's own program
SETTING(scr2_height, '6', 91, 5, Number)
SETTING(scr2_top, '6', 96, 5, Number)
SETTING(scr2_left, '6', 101, 5, Number)
SETTING(scr2_picture_path, '+', 0, 200, Text)
SETTING(scr2_photo_mode, '6', 136, 1, Option) // 0 cropped, 1 in proportion, 2 stretched
SETTING(scr2_refresh_secs, '6', 137, 5, Number)
SETTING(scale_enabled, '0', 172, 1, Option)
SETTING(scale_port_closed, '0', 173, 1, Option) // 1 = not read
SETTING(scale_port, '0', 174, 2, Number)
SETTING(scale_model, '0', 189, 1, Option) // 0 AE3-30, 1 APP-II
SETTING(scale_unit, '0', 176, 1, Option) // 0 kg, 1 台斤, 2 g, 3 100 g, 4 lb, 5 oz
SETTING(scale_retries, '0', 177, 2, Number) // 0 = 1
SETTING(scale_wait_seconds, '0', 190, 2, Number)
SETTING(scale_show_catty, '0', 184, 1, Option)
SETTING(scale_skip_on_tiles, '0', 183, 1, Option)
SETTING(cid_enabled, '5', 2, 1, Option)
SETTING(cid_line_count, '5', 9, 1, Number) // 1 to 4

// Goods
SETTING(goods_match_mode, '5', 17, 1, Option) // codes typed in documents: 0 goods code, 1 barcode
SETTING(goods_unit_conv, '7', 66, 1, Option)
SETTING(goods_catty_unit, '7', 67, 4, Text) // unit name of a catty
SETTING(goods_import_enabled, '5', 292, 1, Option) // no effect: the menu always offers it
SETTING(goods_serial_enabled, '5', 294, 1, Option)
SETTING(goods_serial_at_pos, '5', 295, 1, Option)
SETTING(goods_serial_cut_start, '5', 296, 2, Number)
SETTING(goods_serial_cut_len, '5', 298, 2, Number)
SETTING(goods_warranty_days, '5', 300, 4, Number)
SETTING(goods_varcode_enabled, '5', 370, 1, Option)
SETTING(goods_varcode_mode, '5', 371, 1, Option) // 0 one number, 1 barcodes with the parts below
SETTING(goods_varcode_code_sel, '5', 396, 1, Option) // no effect: the goods code is always cut out
SETTING(goods_varcode_code_start, '+', 0, 3, Number)
SETTING(goods_varcode_code_len, '+', 0, 3, Number)
SETTING(goods_varcode_qty_sel, '5', 397, 1, Option)
SETTING(goods_varcode_qty_start, '5', 378, 3, Number)
SETTING(goods_varcode_qty_len, '5', 381, 3, Number)
SETTING(goods_varcode_price_sel, '5', 398, 1, Option)
SETTING(goods_varcode_price_start, '5', 384, 3, Number)
SETTING(goods_varcode_price_len, '5', 387, 3, Number)
SETTING(goods_varcode_rem_sel, '5', 399, 1, Option)
SETTING(goods_varcode_rem_start, '5', 390, 3, Number)
SETTING(goods_varcode_rem_len, '+', 0, 3, Number)
SETTING(goods_combo_barcode, '5', 206, 1, Option) // 1 = barcodes with the parts below
SETTING(goods_combo_code_start, '+', 0, 2, Number)
SETTING(goods_combo_code_len, '+', 0, 2, Number)
SETTING(goods_combo_price_start, '5', 211, 2, Number)
SETTING(goods_combo_price_len, '5', 213, 2, Number)
SETTING(goods_combo_rem_start, '5', 215, 2, Number)
SETTING(goods_combo_rem_len, '5', 217, 2, Number)

// Purchases and stock
SETTING(pur_enabled, '5', 13, 1, Option)
SETTING(pur_tax_editable, '5', 14, 1, Option)
SETTING(pur_default_price, '5', 15, 1, Option) // 0 average cost, 1 last price of the supplier
SETTING(pur_avgcost_restore, '5', 16, 1, Option) // 1 = changing or deleting a purchase takes its effect on the average cost back
SETTING(stock_count_enabled, '5', 23, 1, Option) // no effect: the menu always offers it
SETTING(stock_count_cost_rule, '5', 48, 1, Option) // 0 standard cost, 1 moving average
SETTING(stock_count_staff_locked, '+', 0, 1, Option) // 1 = who counted can't be typed
SETTING(stock_import_enabled, '5', 26, 1, Option)
SETTING(stock_import_format, '6', 380, 1, Option) // 0 fixed columns, 1 tabs, 2 commas
SETTING(stock_imp_goods_sel, '5', 33, 1, Option)
SETTING(stock_imp_goods_start, '5', 27, 3, Number)
SETTING(stock_imp_goods_len, '5', 30, 3, Number)
SETTING(stock_imp_qty_sel, '5', 40, 1, Option)
SETTING(stock_imp_qty_start, '5', 34, 3, Number)
SETTING(stock_imp_qty_len, '5', 37, 3, Number)
SETTING(stock_imp_wh_sel, '5', 47, 1, Option)
SETTING(stock_imp_wh_start, '5', 41, 3, Number)
SETTING(stock_imp_wh_len, '5', 44, 3, Number)
SETTING(stock_csv_goods_col, '+', 0, 2, Number)
SETTING(stock_csv_qty_col, '6', 383, 2, Number)
SETTING(stock_csv_wh_col, '6', 385, 2, Number)
SETTING(stock_carry_enabled, '6', 53, 1, Option) // no effect: the menu always offers it
SETTING(stock_carry_supplier, '+', 0, 10, Text) // supplier of the opening stock

// Customers: import, points, prepayments
SETTING(ctm_import_enabled, '5', 123, 1, Option) // no effect: the menu always offers it
SETTING(pts_enabled, '5', 304, 1, Option)
SETTING(pts_earn_mode, '5', 305, 1, Option) // 0 typed, 1 calculated
SETTING(pts_earn_basis, '5', 306, 1, Option) // 0 by amount, 1 points of the goods, 2 own formula
SETTING(pts_earn_amount, '5', 307, 1, Option) // 0 what was paid, 1 what the goods cost
SETTING(pts_earn_dollars, '5', 308, 5, Number) // so many dollars ...
SETTING(pts_earn_points, '5', 313, 5, Number) // ... give so many points
SETTING(pts_excl_cash, '5', 330, 1, Option) // 1 = earns nothing
SETTING(pts_excl_voucher, '5', 331, 1, Option)
SETTING(pts_excl_prepaid, '5', 332, 1, Option)
SETTING(pts_excl_card, '5', 333, 1, Option)
SETTING(pts_excl_other1, '5', 334, 1, Option)
SETTING(pts_excl_other2, '5', 335, 1, Option)
SETTING(pts_excl_other3, '5', 336, 1, Option)
SETTING(pts_redeem_mode, '5', 318, 1, Option) // 0 typed, 1 converted at the checkout, 2 points of the goods
SETTING(pts_redeem_points, '5', 319, 5, Number) // so many points ...
SETTING(pts_redeem_dollars, '+', 0, 5, Number) // ... pay so many dollars
SETTING(pts_redeem_locked, '5', 337, 1, Option) // 0 = the amount can't be changed
SETTING(pts_redeem_autofill, '5', 339, 1, Option) // 0 = yes
SETTING(pts_short_action, '5', 329, 1, Option) // too few points: 0 nothing, 1 refuse, 2 warn
SETTING(pts_print_balance, '5', 338, 1, Option) // 0 = yes
SETTING(pts_discount_goods, '+', 0, 20, Text)
SETTING(pts_show_referrer, '6', 52, 1, Option)
SETTING(pre_enabled, '5', 342, 1, Option)
SETTING(pre_offset_no_invoice, '5', 343, 1, Option) // no effect
SETTING(pre_offset_autofill, '5', 344, 1, Option)
SETTING(pre_invoice_item_name, '5', 345, 20, Text)
SETTING(pre_print_balance, '5', 365, 1, Option)

// Staff and shifts
SETTING(staff_comm_enabled, '5', 293, 1, Option)
SETTING(staff_comm_basis, '5', 400, 1, Option) // 0 the customer's rates, 1 those of the goods
SETTING(staff_comm_show_rate, '7', 65, 1, Option)
SETTING(shift_overnight_enabled, '7', 152, 1, Option)
SETTING(shift_overnight, '7', 153, 1, Option)
SETTING(shift_overnight_rule, '7', 154, 1, Option) // 0 same day, 1 next day
SETTING(shift_overnight_time, '7', 155, 5, Text) // HH:MM

// Reports
SETTING(rpt_profit_total_enabled, '5', 125, 1, Option)
SETTING(rpt_profit_detail_enabled, '7', 64, 1, Option)
SETTING(rpt_stock_recalc_option, '5', 99, 1, Option) // 0 = not offered
SETTING(rpt_supplier_statement_mark, 'm', 273, 1, Option)
SETTING(rpt_page_count_method, 'm', 112, 1, Option) // no effect: pages are always counted by laying the report out
SETTING(rpt_export_type, 'm', 58, 1, Option) // 1 spreadsheet, 3 text, 0 = 3
SETTING(rpt_export_spare, 'm', 59, 1, Option) // no effect
SETTING(rpt_hide_export_button, 'm', 108, 1, Mark)
SETTING(rpt_excel_hidden, 'm', 77, 1, Option) // no effect: a workbook opens when it is whole
SETTING(rpt_excel_rows_per_page, 'm', 55, 3, Number) // no effect: a listing has one title

// Mail and SMS
SETTING(mail_enabled, '5', 49, 1, Option)
SETTING(mail_show_dialog, '5', 50, 1, Option)
SETTING(sms_enabled, '5', 51, 1, Option)
SETTING(sms_isp, '5', 52, 1, Option) // only 0 is served
SETTING(sms_account, '5', 53, 20, Text)
SETTING(sms_password, '5', 73, 20, Text)

// Head office and other installations
SETTING(xfer_company_code, '7', 131, 10, Text)
SETTING(xfer_dept_code, '+', 0, 10, Text)
SETTING(xfer_upload_enabled, '5', 126, 1, Option)
SETTING(xfer_up_server, '5', 127, 20, Text)
SETTING(xfer_up_user, '5', 147, 20, Text)
SETTING(xfer_up_password, '+', 0, 20, Text)
SETTING(xfer_up_database, '+', 0, 20, Text)
SETTING(xfer_up_mode, '5', 207, 1, Option) // rows that are there already: 0 replace, otherwise ignore
SETTING(xfer_up_target, '5', 208, 1, Option) // table layout 0 or 1
SETTING(xfer_download_enabled, '5', 209, 1, Option)
SETTING(xfer_down_server, '+', 0, 20, Text)
SETTING(xfer_down_user, '5', 230, 20, Text)
SETTING(xfer_down_password, '5', 250, 20, Text)
SETTING(xfer_down_database, '5', 270, 20, Text)
SETTING(xfer_down_mode, '5', 290, 1, Option)
SETTING(xfer_down_source, '5', 291, 1, Option) // table layout 0 or 1
SETTING(xfer_folder_enabled, '7', 1, 1, Option)
SETTING(xfer_folder_path, '+', 0, 200, Text)
SETTING(xfer_folder_up_mode, '7', 52, 1, Option) // 0 replace, 1 ignore
SETTING(xfer_folder_down_mode, '7', 53, 1, Option)
SETTING(xfer_folder_dept, '7', 54, 10, Text)
SETTING(xfer_skip_commission, '7', 160, 1, Option)
SETTING(sql_oracle_syntax, 'm', 21, 1, Option) // no effect: the statements suit every server
SETTING(sql_soft_delete, 'm', 76, 1, Option)
SETTING(sql_keep_input_on_failed_save, 'm', 64, 1, Option) // no effect: what was typed is always kept
SETTING(sql_commit_retries, 'm', 81, 3, Number) // 0 = 20
SETTING(sql_lookup_tries, 'm', 101, 3, Number) // 0 = without limit

// Touch ordering
SETTING(ui_touch_own_colors, '6', 55, 1, Option)
SETTING(ui_touch_styles, '8', 136, 1, Option) // 0 = the stored colours and fonts below are ignored
SETTING(ui_touch_back_color, '8', 137, 1, Option)
SETTING(ui_touch_text_style, '8', 138, 1, Option)
SETTING(ui_currency_symbol_on_touch, '0', 95, 1, Option)
SETTING(ui_currency_symbol_touch, '0', 92, 3, Text)
SETTING(pos_qty_window_touch, '2', 392, 1, Option)
SETTING(pos_promo_amount_text_touch, '2', 394, 1, Option)
SETTING(pos_no_discount_flag_touch, '3', 381, 1, Option)
SETTING(pos_table_check_off_touch, '0', 186, 1, Mark) // '!' = no busy check
SETTING(pos_table_layout, '7', 350, 1, Option) // 0 = small faces for split tables
SETTING(pos_table_show_amount, '7', 340, 1, Option)
SETTING(pos_table_amount_pct, '7', 258, 5, Number) // percent added to the amount shown
SETTING(pos_table_warn_pct, '8', 358, 2, Number) // percent of the seating time; 0 = 80
SETTING(pos_table_warn2_pct, '8', 360, 2, Number) // 0 = no second light
SETTING(staff_table_skip_check, '8', 369, 1, Option) // 0 = asks who serves
SETTING(staff_table_check_form, '7', 323, 1, Option) // 0 class2, otherwise class3
SETTING(sys_host_id_by_name_touch, '0', 96, 1, Mark)
SETTING(price_member_mode_touch, '2', 353, 1, Option)
SETTING(price_touch_ctm_discount, '8', 317, 1, Option)
SETTING(price_touch_timed_sale, '8', 362, 1, Option)
SETTING(price_touch_timed_promo, '8', 363, 1, Option)
SETTING(price_touch_qty_promo, '8', 364, 1, Option)
SETTING(price_touch_amount_promo, '8', 365, 1, Option)
SETTING(price_touch_combo_promo, '8', 366, 1, Option)
SETTING(price_touch_pairing_promo, '9', 305, 1, Option)
SETTING(tax_rate_from_sale_touch, '4', 235, 1, Mark) // no effect: a sale always bears its own rate
SETTING(goods_flavour_check_a, '5', 373, 1, Option)
SETTING(goods_flavour_check_b, '5', 376, 1, Option) // 0 together with goods_flavour_check_a 1 = flavours are asked for
SETTING(disp_mode_touch, '3', 91, 1, Option)
SETTING(disp_touch_mode, '8', 396, 1, Option)
SETTING(disp_touch_format, '7', 367, 1, Option)
SETTING(disp_touch_chars, '8', 397, 2, Number) // 0 = 30
SETTING(scr2_touch_enabled, 'm', 199, 1, Option)
SETTING(scr2_touch_lines_off, 'm', 200, 1, Option)
SETTING(scr2_touch_detail, '8', 390, 1, Option)

// Goods tiles. Price modes: as price_default_mode, also 4 price list of the customer, 5 last price
SETTING(pos_tile_accumulate, '9', 393, 1, Option)
SETTING(pos_tile_qty_window, '7', 255, 1, Option)
SETTING(pos_qty_window_sql_tile, '4', 81, 1, Option)
SETTING(pos_qty_window_standard_tile, '0', 181, 1, Option)
SETTING(pos_prtile_accumulate, '6', 333, 1, Option)
SETTING(pos_prtile_bom_form, '7', 26, 1, Option) // 0 prbom1, otherwise prbom1k
SETTING(pos_prtile_qty_window, '+', 0, 1, Option)
SETTING(pos_rent_qty_window, '6', 264, 1, Option)
SETTING(pos_cost_standard_tile, 'm', 328, 1, Option)
SETTING(pos_cost_standard_point_tile, '2', 267, 1, Option)
SETTING(price_mode_tile, '3', 133, 1, Option)
SETTING(price_mode_sql_tile, '4', 79, 1, Option)
SETTING(price_mode_time_tile, '4', 385, 1, Option)
SETTING(pos_tileps_people, '+', 0, 1, Option) // 1 = tiles on the server ask for the number of people
SETTING(price_prtile_mode, '+', 0, 1, Option)
SETTING(price_dealer_price_tile, 'm', 336, 1, Option)
SETTING(price_currency_tile, '2', 340, 1, Option)
SETTING(price_currency_convert_tile, '2', 344, 1, Option)
SETTING(price_tile_batch, '9', 392, 1, Option)
SETTING(price_tile_timed_promo, '9', 299, 1, Option)
SETTING(price_tile_qty_promo, '9', 300, 1, Option)
SETTING(price_tile_combo_promo, '9', 130, 1, Option)
SETTING(price_tile_priority, 'a', 241, 1, Option) // 0 = promotions go before preset prices
SETTING(price_stile_batch, '9', 338, 1, Option)
SETTING(price_stile_timed_promo, '+', 0, 1, Option)
SETTING(price_stile_qty_promo, 'a', 112, 1, Option)
SETTING(price_stile_priority, 'a', 113, 1, Option)
SETTING(goods_assembly_check, '7', 84, 1, Option)
SETTING(tax_by_goods_tile, '2', 339, 1, Mark)
SETTING(tax_tile_per_item, '5', 394, 1, Mark)
SETTING(tax_by_goods_sql_tile, '3', 386, 1, Mark)
SETTING(tax_prtile_per_item, '6', 351, 1, Option)
SETTING(staff_comm_tileps_sql, '5', 324, 1, Option)
SETTING(staff_comm_tileps_sql2, '5', 325, 1, Option)
SETTING(stock_tile_safe_warning, '9', 397, 1, Option)
SETTING(stock_safe_warning_tile, '7', 310, 1, Option)
SETTING(scale_on_weigh_tile, '2', 1, 1, Option)
SETTING(scale_port_weigh_tile, '2', 2, 2, Number)
SETTING(scale_retries_weigh_tile, '0', 5, 2, Number) // 0 = 1
SETTING(ui_font_size_point_tile, '+', 0, 2, Number) // 0 = 12
SETTING(scr2_tilemt_on, '5', 178, 1, Option)
SETTING(scr2_tilemt_use, '5', 179, 1, Option)
SETTING(scr2_tile_detail, '6', 208, 1, Option)
SETTING(scr2_tile_detail2, '6', 308, 1, Option)
SETTING(disp_enabled_tile, 'm', 341, 1, Option)
SETTING(disp_enabled_sql_tile, '4', 80, 1, Option)
SETTING(disp_enabled_point_tile, '4', 67, 1, Option)
SETTING(disp_model_point_tile, '4', 70, 1, Option)
SETTING(disp_model_currency_tile, '+', 0, 1, Option)
SETTING(disp_disp8_content_currency_tile, '+', 0, 1, Option)
SETTING(disp_disp8_content_point_tile, '4', 322, 1, Option)
SETTING(disp_tile_model, '+', 0, 1, Option)
SETTING(disp_tile_mode, '6', 381, 1, Option)
SETTING(disp_tile_chars, '+', 0, 2, Number)
SETTING(disp_stile_model, '6', 376, 1, Option)
SETTING(disp_stile_mode, '6', 377, 1, Option)
SETTING(disp_stile_chars, '6', 378, 2, Number)
SETTING(disp_prtile_on, '6', 64, 1, Option)
SETTING(disp_prtile_format, '6', 67, 1, Option) // 0 = 30 bytes, otherwise 20 characters
SETTING(disp_rent_on, '6', 80, 1, Option)
SETTING(disp_rent_model, '6', 83, 1, Option) // 0 = 30 bytes, 1 = 20 characters, 2 DISP8

// Decimals of single windows, in place of the program's
SETTING(sys_qty_decimals_recpseq, 'm', 201, 1, Number) // these three have no effect: invoice books have no such fields
SETTING(sys_price_decimals_recpseq, 'm', 202, 1, Number)
SETTING(sys_amount_decimals_recpseq, 'm', 203, 1, Number)
SETTING(sys_amount_decimals_custom_on, '3', 288, 1, Option)
SETTING(sys_amount_decimals_custom, '3', 289, 1, Number)
