#pragma once

// Whether alerts and message boxes are written to the alert log instead of being shown: always without an interface,
// and while somebody silences them.
bool alerts_silenced();
void set_alerts_silenced(bool silenced);

// For as long as it lives.
class AlertSilence
{
public:
    AlertSilence();
    ~AlertSilence();
    AlertSilence(const AlertSilence&) = delete;
    AlertSilence& operator=(const AlertSilence&) = delete;

private:
    const bool m_before;
};
